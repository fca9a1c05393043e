import { Plus } from 'lucide-react'
import { useState } from 'react'
import { Button } from '#core/ui/Button.tsx'
import { SegmentedControl } from '#core/ui/SegmentedControl.tsx'
import type { RecordCondition, RecordConditionGroup } from '#lib/databases/recordFilters.ts'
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
  // A row that goes must not leave its typed text to the next one.
  const [keys, setKeys] = useState(() => conditions.map(() => crypto.randomUUID()))
  const set = (next: RecordCondition[]) => onChange({ logic, conditions: next })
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
      {conditions.map((condition, i) => (
        <ConditionRow
          key={keys[i]}
          fields={fields}
          condition={condition}
          onChange={(next) => set(conditions.with(i, next))}
          onRemove={() => {
            setKeys(keys.filter((_, at) => at !== i))
            set(conditions.filter((_, at) => at !== i))
          }}
        />
      ))}
      <Button
        variant="outline"
        size="sm"
        className="w-fit"
        onClick={() => {
          setKeys([...keys, crypto.randomUUID()])
          set([...conditions, emptyCondition()])
        }}
      >
        <Plus aria-hidden />
        Condition
      </Button>
    </div>
  )
}
