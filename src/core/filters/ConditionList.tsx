import { AddedRows } from '#core/ui/AddedRows.tsx'
import { SegmentedControl } from '#core/ui/SegmentedControl.tsx'
import type { RecordConditionGroup } from '#lib/databases/recordFilters.ts'
import { ConditionRow } from './ConditionRow.tsx'
import { type ConditionField, emptyCondition } from './conditionFields.ts'

interface ConditionListProps {
  fields: readonly ConditionField[]
  group: RecordConditionGroup
  /** False where all have to hold. */
  canBeAny?: boolean
  onChange: (group: RecordConditionGroup) => void
}

/** Conditions of which all hold, or any. */
export function ConditionList({ fields, group, canBeAny = true, onChange }: ConditionListProps) {
  const { logic, conditions } = group
  return (
    <div className="flex flex-col gap-2">
      {canBeAny && conditions.length > 1 && (
        <SegmentedControl
          label="How many of them hold"
          value={logic}
          onValueChange={(next) => onChange({ logic: next, conditions })}
          options={[
            { value: 'and', label: 'All hold' },
            { value: 'or', label: 'Any holds' },
          ]}
        />
      )}
      <AddedRows
        items={conditions}
        noun="Condition"
        newItem={emptyCondition}
        onChange={(next) => onChange({ logic, conditions: next })}
      >
        {(condition, change, remove) => (
          <ConditionRow fields={fields} condition={condition} onChange={change} onRemove={remove} />
        )}
      </AddedRows>
    </div>
  )
}
