import { X } from 'lucide-react'
import { ChoiceInput } from '#core/ui/ChoiceInput.tsx'
import { CurrencyPicker } from '#core/ui/CurrencyPicker.tsx'
import { DatePicker } from '#core/ui/DatePicker.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { Input } from '#core/ui/Input.tsx'
import { NumericInput } from '#core/ui/NumericInput.tsx'
import { Select } from '#core/ui/Select.tsx'
import type { RecordCondition } from '#lib/databases/recordFilters.ts'
import { readDay } from '#lib/day.ts'
import { type ConditionField, choicesOf, needsNoValue, operatorsOf } from './conditionFields.ts'

interface ConditionRowProps {
  fields: readonly ConditionField[]
  condition: RecordCondition
  onChange: (condition: RecordCondition) => void
  onRemove?: () => void
}

/** A field, how it is compared, and with what. */
export function ConditionRow({ fields, condition, onChange, onRemove }: ConditionRowProps) {
  const field = fields.find(({ value }) => value === condition.field)
  return (
    <div className="flex flex-wrap items-center gap-2">
      <Select
        aria-label="Field"
        className="w-40"
        placeholder="Field"
        value={condition.field || null}
        options={fields.map(({ value, label }) => ({ value, label }))}
        onValueChange={(name) => {
          const chosen = fields.find(({ value }) => value === name)
          const operator = operatorsOf(chosen)[0]?.value ?? 'equals'
          onChange({ field: name, operator, value: '', currency: chosen?.currency })
        }}
      />
      <Select
        aria-label="Comparison"
        className="w-40"
        disabled={!field}
        value={condition.operator || null}
        options={operatorsOf(field)}
        onValueChange={(operator) => onChange({ ...condition, operator })}
      />
      {!needsNoValue(condition.operator) && (
        <ConditionValue field={field} condition={condition} onChange={onChange} />
      )}
      {onRemove && (
        <IconButton icon={X} label="Remove" variant="ghost" size="icon-sm" onClick={onRemove} />
      )}
    </div>
  )
}

interface ConditionValueProps extends Pick<ConditionRowProps, 'condition' | 'onChange'> {
  field: ConditionField | undefined
}

/** With what the field is compared. Numbers and days are read as in every other field. */
export function ConditionValue({ field, condition, onChange }: ConditionValueProps) {
  const { operator, value, value2, currency = '' } = condition
  const set = (next: string) => onChange({ ...condition, value: next })
  if (field?.options) {
    return (
      <ChoiceInput
        aria-label="Value"
        className="min-w-32 flex-1"
        placeholder="Select..."
        value={String(value || '') || null}
        choices={choicesOf(field)}
        onChange={set}
      />
    )
  }
  const countsDays = operator === 'in_last_days' || operator === 'not_in_last_days'
  if (field?.type === 'date' && !countsDays) {
    return (
      <DatePicker
        aria-label="Value"
        className="min-w-32 flex-1"
        value={readDay(value) ?? null}
        onValueChange={(day) => set(day ?? '')}
      />
    )
  }
  if (field?.type !== 'number' && field?.type !== 'money' && !countsDays) {
    return (
      <Input
        aria-label="Value"
        className="min-w-32 flex-1"
        placeholder="Value..."
        value={String(value ?? '')}
        onValueChange={set}
      />
    )
  }
  const amount = (label: string, held: unknown, onHeld: (next: string) => void) => (
    <NumericInput
      aria-label={label}
      className="min-w-32 flex-1"
      step={countsDays ? '1' : '0.01'}
      allowNegative={!countsDays}
      suffix={
        countsDays ? (
          'days'
        ) : field?.type === 'money' ? (
          <CurrencyPicker
            variant="adornment"
            aria-label="Currency"
            value={currency}
            onChange={(next) => onChange({ ...condition, currency: next })}
          />
        ) : undefined
      }
      value={String(held ?? '')}
      onChange={onHeld}
    />
  )
  return (
    <>
      {amount('Value', value, set)}
      {operator === 'between' && (
        <>
          and
          {amount('Upper bound', value2, (next) => onChange({ ...condition, value2: next }))}
        </>
      )}
    </>
  )
}
