import { VariableField } from '#core/templates/VariableField.tsx'
import { cn } from '#core/ui/cn.ts'
import type { FieldValue, FieldValues, VariableRegistry } from '#lib/templates/variable.ts'
import { checkFieldValue } from './checkFieldValue.ts'
import { effectiveValues } from './draftFields.ts'

interface VariableFieldsFormProps {
  /** The fields to show. */
  keys: readonly string[]
  registry: VariableRegistry
  values: FieldValues
  onChange: (key: string, value: FieldValue) => void
  requiredKeys?: readonly string[]
  currency?: string
  onCurrencyChange?: (code: string) => void
  /** In one column, without descriptions. */
  compact?: boolean
  /** What this document calls its fields. */
  labels?: Readonly<Record<string, string | undefined>>
  machineFilledKeys?: readonly string[]
}

/** Everything that a document has to be told, under the headings of its fields. */
export function VariableFieldsForm({
  keys,
  registry,
  values,
  onChange,
  requiredKeys = [],
  currency = 'USD',
  onCurrencyChange,
  compact = false,
  labels = {},
  machineFilledKeys = [],
}: VariableFieldsFormProps) {
  const shown = Object.values(registry).filter(
    (variable) => variable !== undefined && keys.includes(variable.key),
  )
  if (shown.length === 0) {
    return <p className="text-muted-foreground">This template has no fill-in fields.</p>
  }
  const all = effectiveValues(registry, values)
  const firstAmount = shown.find((variable) => variable?.variable_type === 'currency')?.key
  return [...Map.groupBy(shown, (variable) => variable?.category ?? 'Other')].map(
    ([category, variables]) => (
      <fieldset key={category} className="min-w-0">
        <legend className="mb-2 font-medium text-muted-foreground text-xs uppercase">
          {category}
        </legend>
        <div className={cn('grid items-start gap-3', !compact && 'grid-cols-2')}>
          {variables.map((variable) => {
            if (!variable) return null
            const { key, variable_type } = variable
            const isWide = variable_type === 'text' || variable_type === 'address'
            return (
              <VariableField
                key={key}
                variable={{ ...variable, label: labels[key] ?? variable.label }}
                value={all[key]}
                onChange={(value) => onChange(key, value)}
                isRequired={requiredKeys.includes(key)}
                filledFrom={machineFilledKeys.includes(key) ? 'your cap table' : undefined}
                warning={checkFieldValue(variable, all[key], all)}
                hint={
                  onCurrencyChange && !compact && key === firstAmount
                    ? 'Changing the currency here changes it for the whole document.'
                    : undefined
                }
                compact={compact}
                currency={currency}
                onCurrencyChange={onCurrencyChange}
                className={isWide && !compact ? 'col-span-2' : undefined}
              />
            )
          })}
        </div>
      </fieldset>
    ),
  )
}
