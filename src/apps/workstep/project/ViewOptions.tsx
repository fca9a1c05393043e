/*
 * Draws the controls for filters, order and grouping above a project's tasks. It keeps no settings
 * itself: they come in from the parent, and every change sends back a complete new set. A filter
 * is a list of conditions, each edited in a row whose comparisons and value field depend on the
 * type of the chosen field. The fields are put together from the workspace's labels and team and
 * the project's tasks. Grouping is offered in the list and the board only.
 */
import { ArrowDownUp, Columns3, ListFilter, Plus, X } from 'lucide-react'
import { Button } from '#core/ui/Button.tsx'
import { DatePicker } from '#core/ui/DatePicker.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { Input } from '#core/ui/Input.tsx'
import { DropdownMenu, MenuChoice } from '#core/ui/Menu.tsx'
import { Popover } from '#core/ui/Popover.tsx'
import { SegmentedControl } from '#core/ui/SegmentedControl.tsx'
import { Select } from '#core/ui/Select.tsx'
import {
  type FilterCondition,
  type FilterField,
  getFilterFields,
  getFilterOperators,
} from '#lib/tasks/filters.ts'
import { useTeam } from '../parts/useTeam.ts'
import { useWorkstepApp } from '../parts/WorkstepAppProvider.tsx'
import { priorityOptions, statusOptions } from '../records/configs.ts'
import { useProject } from './projectTasks.ts'
import { taskSorts, type ViewSettings } from './viewSettings.ts'

/** On a phone the buttons show their icons alone. */
export const wideOnly = '@max-[32rem]:sr-only'

interface ViewOptionsProps {
  settings: ViewSettings
  /**
   * Receives the whole settings, not just what changed.
   */
  onChange: (settings: ViewSettings) => void
  view: string
}

/** Which tasks a view shows, in which order and in which groups. */
export function ViewOptions({ settings, onChange, view }: ViewOptionsProps) {
  const { filters, isAny, sort, groupBy } = settings
  // Leaves the order, the grouping and the choice between all and any as they were. That choice is
  // thus kept even while fewer than two conditions hide its control. Callers pass a new array each
  // time, since the present one belongs to the settings.
  const setFilters = (next: readonly FilterCondition[]) => onChange({ ...settings, filters: next })
  // Worked out once here and shared by all rows.
  const fields = useFilterFields()
  // What "Add condition" appends: a status still to be chosen. It counts in the figure on the
  // button straight away.
  const first = { field: 'status', operator: 'is', value: '' }
  return (
    <>
      <Popover
        align="start"
        className="w-[34rem] max-w-[92vw]"
        title="Filters"
        trigger={
          <Button size="sm" variant={filters.length ? 'secondary' : 'outline'}>
            <ListFilter aria-hidden /> <span className={wideOnly}>Filter</span>
            {filters.length > 0 && <span className="tabular-nums">{filters.length}</span>}
          </Button>
        }
      >
        <div className="flex flex-col gap-2">
          {filters.length > 1 && (
            <SegmentedControl
              label="Tasks meet"
              value={isAny ? 'any' : 'all'}
              onValueChange={(value) => onChange({ ...settings, isAny: value === 'any' })}
              options={[
                { value: 'all', label: 'All conditions' },
                { value: 'any', label: 'Any of them' },
              ]}
            />
          )}
          {filters.map((condition, i) => (
            <ConditionRow
              // biome-ignore lint/suspicious/noArrayIndexKey: conditions have no key, and only the last comes and goes
              key={i}
              fields={fields}
              condition={condition}
              onChange={(next) => setFilters(filters.with(i, next))}
              onRemove={() => setFilters(filters.toSpliced(i, 1))}
            />
          ))}
          <div className="flex gap-2">
            <Button size="sm" variant="ghost" onClick={() => setFilters([...filters, first])}>
              <Plus aria-hidden /> Add condition
            </Button>
            {filters.length > 0 && (
              <Button size="sm" variant="ghost" onClick={() => setFilters([])}>
                Clear all
              </Button>
            )}
          </div>
        </div>
      </Popover>
      <DropdownMenu
        align="start"
        trigger={
          <Button size="sm" variant={sort === 'manual' ? 'outline' : 'secondary'}>
            <ArrowDownUp aria-hidden />
            <span className={wideOnly}>{taskSorts.find(({ value }) => value === sort)?.label}</span>
          </Button>
        }
      >
        <MenuChoice
          label="Sort by"
          value={sort}
          onValueChange={(next) => onChange({ ...settings, sort: next })}
          options={[...taskSorts]}
        />
      </DropdownMenu>
      {(view === 'list' || view === 'board') && (
        <DropdownMenu
          align="start"
          trigger={
            <Button size="sm" variant="outline">
              <Columns3 aria-hidden />
              <span className={wideOnly}>{groupBy === 'section' ? 'Sections' : 'Status'}</span>
            </Button>
          }
        >
          <MenuChoice
            label="Group by"
            value={groupBy}
            onValueChange={(next) => onChange({ ...settings, groupBy: next })}
            options={[
              { value: 'section', label: 'Sections' },
              { value: 'status', label: 'Status' },
            ]}
          />
        </DropdownMenu>
      )}
    </>
  )
}

/** People are chosen by their names, and not typed. Those who left are there for as long as they have tasks. */
function useFilterFields(): FilterField[] {
  const { labels } = useWorkstepApp()
  const { allTasks, personOf } = useProject()
  const team = useTeam()
  // Finds people who have tasks here but are no longer in the team, each of them once. With tasks
  // of Ann, Ann, nobody and Ben, and only Ann in the team, Ben alone is added, marked "(left)".
  // Without this a filter on his tasks would have no name to show. If no name is known, just the
  // mark remains.
  const former = [...new Set(allTasks.map(({ assignee_id }) => assignee_id))].flatMap((userId) =>
    userId && !team.some((each) => each.userId === userId)
      ? [{ userId, name: `${personOf(userId)?.name ?? ''} (left)` }]
      : [],
  )
  const people = [...team, ...former]
  // Only the assignee's field gets its choices here, with the user's id as the value and the name
  // as the label. The other fields stay as they come.
  return getFilterFields({ statuses: statusOptions, priorities: priorityOptions, labels }).map(
    (field) =>
      field.key === 'assignee_id'
        ? { ...field, choices: people.map(({ userId, name }) => ({ value: userId, label: name })) }
        : field,
  )
}

/**
 * A row owns nothing. It reports a complete new condition, and the parent puts that in the place
 * of the old one.
 */
interface ConditionRowProps {
  fields: readonly FilterField[]
  condition: FilterCondition
  onChange: (condition: FilterCondition) => void
  onRemove: () => void
}

function ConditionRow({ fields, condition, onChange, onRemove }: ConditionRowProps) {
  // A condition may name a field that isn't on offer. The row then shows the first field, while
  // the condition itself stays unchanged until somebody edits it.
  const field = fields.find(({ key }) => key === condition.field) ?? fields[0]!
  const isPerson = field.key === 'assignee_id'
  // The comparisons follow from the type of the field. For people, those with "contain" in their
  // value are dropped, the negated ones included.
  const operators = getFilterOperators(field.type).filter(
    // Nobody looks for a part of somebody's id.
    ({ value }) => !isPerson || !value.includes('contain'),
  )
  // These two comparisons need nothing to compare with, so the value field is hidden. A value
  // entered earlier stays in the condition and shows again when the comparison changes back.
  const hasValue = !['is_empty', 'is_not_empty'].includes(condition.operator)
  // Decides which control appears below: a list if there are choices, else a date picker or a
  // plain input. Conditions hold their values as text, so yes and no are "true" and "false" in
  // quotes.
  const choices =
    field.type === 'boolean'
      ? [
          { value: 'true', label: 'Yes' },
          { value: 'false', label: 'No' },
        ]
      : field.choices
  // Changes the value and keeps the field and comparison. A cleared date arrives as an empty
  // string.
  const setValue = (value: string) => onChange({ ...condition, value })
  return (
    <div className="flex items-center gap-1.5">
      <Select
        size="sm"
        aria-label="Field"
        className="w-36"
        value={field.key}
        onValueChange={(key) => {
          // Always finds a field, because the options of this list are made from the same fields.
          const next = fields.find((each) => each.key === key)!
          const usual = getFilterOperators(next.type)
          // Another field may not know the present comparison, so it starts with the first one of
          // its type, or with "is" if there is none. People start with "is" in any case.
          const operator = key === 'assignee_id' ? 'is' : (usual[0]?.value ?? 'is')
          // The old value goes too, as a status means nothing to a date. A yes-or-no field starts
          // at "false", so its list shows "No" at once, while other fields start empty.
          onChange({ field: key, operator, value: next.type === 'boolean' ? 'false' : '' })
        }}
        options={fields.map(({ key, label }) => ({ value: key, label }))}
      />
      <Select
        size="sm"
        aria-label="Comparison"
        className="w-32"
        value={condition.operator}
        onValueChange={(operator) => onChange({ ...condition, operator })}
        options={[...operators]}
      />
      <div className="min-w-0 flex-1">
        {!hasValue ? null : choices ? (
          <Select
            size="sm"
            aria-label="Value"
            className="w-full"
            value={condition.value || null}
            onValueChange={setValue}
            options={[...choices]}
          />
        ) : field.type === 'date' ? (
          <DatePicker
            aria-label="Value"
            value={condition.value || null}
            onValueChange={(day) => setValue(day ?? '')}
          />
        ) : (
          <Input
            aria-label="Value"
            inputMode={field.type === 'number' ? 'decimal' : undefined}
            value={condition.value}
            onChange={(event) => setValue(event.target.value)}
          />
        )}
      </div>
      <IconButton icon={X} size="icon-sm" label="Remove condition" onClick={onRemove} />
    </div>
  )
}
