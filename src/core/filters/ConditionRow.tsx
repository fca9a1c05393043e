import { X } from 'lucide-react'
import { IconButton } from '#core/ui/IconButton.tsx'
import { Input } from '#core/ui/Input.tsx'
import { Select } from '#core/ui/Select.tsx'
import type { RecordCondition } from '#lib/databases/recordFilters.ts'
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
  const set = (value: string) => onChange({ ...condition, value })
  return (
    <div className="flex items-center gap-2">
      <Select
        aria-label="Field"
        className="w-40"
        placeholder="Field"
        value={condition.field || null}
        options={fields.map(({ value, label }) => ({ value, label }))}
        onValueChange={(name) => {
          const chosen = fields.find(({ value }) => value === name)
          onChange({ field: name, operator: operatorsOf(chosen)[0]?.value ?? 'equals', value: '' })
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
      {!needsNoValue(condition.operator) &&
        (field?.options ? (
          <Select
            aria-label="Value"
            className="min-w-0 flex-1"
            placeholder="Select..."
            value={String(condition.value || '') || null}
            options={choicesOf(field)}
            onValueChange={set}
          />
        ) : (
          <Input
            aria-label="Value"
            className="min-w-0 flex-1"
            placeholder={field?.type === 'date' ? 'YYYY-MM-DD or days' : 'Value...'}
            value={String(condition.value ?? '')}
            onValueChange={set}
          />
        ))}
      {condition.operator === 'between' && (
        <>
          and
          <Input
            aria-label="Upper bound"
            className="w-20"
            placeholder="Max"
            value={String(condition.value2 ?? '')}
            onValueChange={(value2) => onChange({ ...condition, value2 })}
          />
        </>
      )}
      {onRemove && (
        <IconButton icon={X} label="Remove" variant="ghost" size="icon-sm" onClick={onRemove} />
      )}
    </div>
  )
}
