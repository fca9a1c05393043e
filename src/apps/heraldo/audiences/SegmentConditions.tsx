/*
 * Edits groups of conditions without keeping any state: the groups come in as props, and each
 * change goes out through `onChange` as a new array. The parent has to store that array and pass
 * it back, or the edit does not show.
 */
import { Plus, X } from 'lucide-react'
import { ConditionRow } from '#core/filters/ConditionRow.tsx'
import { type ConditionField, emptyCondition } from '#core/filters/conditionFields.ts'
import { Button } from '#core/ui/Button.tsx'
import { Card } from '#core/ui/Card.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { SegmentedControl } from '#core/ui/SegmentedControl.tsx'
import type { RecordConditionGroup } from '#lib/databases/recordFilters.ts'

/**
 * `fields` are the columns a condition may choose from, the same for every group.
 */
interface SegmentConditionsProps {
  fields: readonly ConditionField[]
  groups: RecordConditionGroup[]
  onChange: (groups: RecordConditionGroup[]) => void
}

/** Groups of conditions: a reader meets every group, and of a group all conditions or any. */
export function SegmentConditions({ fields, groups, onChange }: SegmentConditionsProps) {
  // Swaps the group at one place and passes the others on as the same objects. Edits to a
  // condition go through here as well: changing row 1 of group 0 builds a new condition list, then
  // a new group, then a new array, and nothing is altered in place.
  const change = (place: number, group: RecordConditionGroup) =>
    onChange(groups.map((each, i) => (i === place ? group : each)))
  // A remove button appears only while there is more than one group, or more than one condition in
  // a group, so removing cannot empty either list. A new group starts with "and" and one empty
  // condition, which keeps that rule from the start. Since places serve as keys, removing the
  // first of two groups gives the second one key 0; what a row shows should therefore come from
  // its props, not from state of its own.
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
