import { Plus, X } from 'lucide-react'
import { Button } from '#core/ui/Button.tsx'
import { Card } from '#core/ui/Card.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { Input } from '#core/ui/Input.tsx'
import { SegmentedControl } from '#core/ui/SegmentedControl.tsx'
import { Select } from '#core/ui/Select.tsx'
import type { RecordCondition, RecordConditionGroup } from '#lib/databases/recordFilters.ts'
import { emptyCondition, needsNoValue, operatorsOf, type SegmentField } from './segmentFields.ts'

interface SegmentConditionsProps {
  fields: readonly SegmentField[]
  groups: RecordConditionGroup[]
  onChange: (groups: RecordConditionGroup[]) => void
}

/** Groups of conditions: a reader meets every group, and of a group all conditions or any. */
export function SegmentConditions({ fields, groups, onChange }: SegmentConditionsProps) {
  const change = (place: number, group: RecordConditionGroup) =>
    onChange(groups.map((each, i) => (i === place ? group : each)))
  return (
    <div className="flex flex-col gap-2">
      {groups.map((group, place) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: groups have only their place.
        <Card key={place} className="flex flex-col gap-2 p-3">
          <div className="flex items-center justify-between">
            <SegmentedControl
              label="How these belong together"
              value={group.logic}
              onValueChange={(logic) => change(place, { ...group, logic })}
              options={[
                { value: 'and', label: 'All of these' },
                { value: 'or', label: 'Any of these' },
              ]}
            />
            {groups.length > 1 && (
              <IconButton
                icon={X}
                label="Remove the group"
                variant="ghost"
                size="icon-sm"
                onClick={() => onChange(groups.filter((_, i) => i !== place))}
              />
            )}
          </div>
          {group.conditions.map((condition, row) => (
            <ConditionRow
              // biome-ignore lint/suspicious/noArrayIndexKey: conditions have only their place.
              key={row}
              fields={fields}
              condition={condition}
              onChange={(next) =>
                change(place, {
                  ...group,
                  conditions: group.conditions.map((each, i) => (i === row ? next : each)),
                })
              }
              onRemove={
                group.conditions.length > 1
                  ? () =>
                      change(place, {
                        ...group,
                        conditions: group.conditions.filter((_, i) => i !== row),
                      })
                  : undefined
              }
            />
          ))}
          <Button
            variant="ghost"
            size="sm"
            className="w-fit"
            onClick={() =>
              change(place, { ...group, conditions: [...group.conditions, emptyCondition()] })
            }
          >
            <Plus aria-hidden /> Condition
          </Button>
        </Card>
      ))}
      <Button
        variant="outline"
        size="sm"
        className="w-fit"
        onClick={() => onChange([...groups, { logic: 'and', conditions: [emptyCondition()] }])}
      >
        <Plus aria-hidden /> And another group
      </Button>
    </div>
  )
}

interface ConditionRowProps {
  fields: readonly SegmentField[]
  condition: RecordCondition
  onChange: (condition: RecordCondition) => void
  onRemove?: () => void
}

function ConditionRow({ fields, condition, onChange, onRemove }: ConditionRowProps) {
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
            options={field.options.map((value) => ({ value, label: value.replace('_', ' ') }))}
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
