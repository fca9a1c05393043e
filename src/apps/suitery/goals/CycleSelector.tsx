/*
 * Lets the user pick the cycle whose goals are shown, and lets organization admins create, edit
 * and delete cycles. The selection itself lives in the `place` passed in, while this component
 * keeps just what is being edited. The menu writes to `place`, and the admin entries open a form
 * that starts from the chosen cycle or, for a new one, from the current quarter. In that form the
 * end day follows from the start and the length, but can still be set by hand.
 */
import { CalendarRange, ChevronDown, Plus, Settings2 } from 'lucide-react'
import { useState } from 'react'
import { Badge } from '#core/ui/Badge.tsx'
import { Button } from '#core/ui/Button.tsx'
import { confirm } from '#core/ui/confirm.tsx'
import { DatePicker } from '#core/ui/DatePicker.tsx'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { Input } from '#core/ui/Input.tsx'
import { DropdownMenu, MenuItem, MenuSeparator } from '#core/ui/Menu.tsx'
import { Select } from '#core/ui/Select.tsx'
import { addDays, addMonths, type Day, localToday } from '#lib/day.ts'
import { cycleRecords, type GoalCycle } from '../records/goals.ts'
import { cycleStatuses } from './goalLooks.ts'
import type { GoalPlace } from './useGoalPlace.ts'

/** For which stretch of time goals are shown. */
export function CycleSelector({ place }: { place: GoalPlace }) {
  // Without a selected cycle the trigger reads "All Cycles" and the menu offers no edit entry.
  const { cycles, selectedCycle, selectCycle, state } = place
  // `undefined` means no form, 'new' an empty one, and a cycle the form for changing it. The form
  // is mounted just while this is set, so its fields take their starting values afresh at each
  // opening.
  const [editing, setEditing] = useState<GoalCycle | 'new'>()
  const badge = ({ status }: GoalCycle) => {
    // A status without an entry in `cycleStatuses` still gets a badge, with its raw value as text
    // and no tone.
    const look = cycleStatuses[status]
    return <Badge tone={look?.tone}>{look?.label ?? status}</Badge>
  }
  return (
    <>
      <DropdownMenu
        trigger={
          <Button variant="outline">
            <CalendarRange aria-hidden />
            {selectedCycle ? (
              <>
                <span className="max-w-30 truncate">{selectedCycle.name}</span>
                {badge(selectedCycle)}
              </>
            ) : (
              <span className="text-muted-foreground">All Cycles</span>
            )}
            <ChevronDown aria-hidden />
          </Button>
        }
      >
        <MenuItem onClick={() => selectCycle('')}>All Cycles</MenuItem>
        <MenuSeparator />
        {cycles.map((cycle) => (
          <MenuItem key={cycle.id} onClick={() => selectCycle(cycle.id)}>
            <span className="flex items-center gap-2">
              <span className="min-w-0 flex-1 truncate">{cycle.name}</span> {badge(cycle)}
            </span>
          </MenuItem>
        ))}
        {state.isOrgAdmin && (
          <>
            <MenuSeparator />
            {selectedCycle && (
              <MenuItem icon={Settings2} onClick={() => setEditing(selectedCycle)}>
                Edit {selectedCycle.name}
              </MenuItem>
            )}
            <MenuItem icon={Plus} onClick={() => setEditing('new')}>
              New Cycle
            </MenuItem>
          </>
        )}
      </DropdownMenu>
      {editing && (
        <CycleDialog
          place={place}
          opened={editing === 'new' ? undefined : editing}
          onClose={() => setEditing(undefined)}
        />
      )}
    </>
  )
}

/**
 * `value` is what gets stored as `cycle_type`, and `months` is what `endOf` reckons with. Zero
 * months marks a length that is not fixed, for which no end is worked out.
 */
const types = [
  { value: 'monthly', label: 'Month', months: 1 },
  { value: 'quarterly', label: 'Quarter', months: 3 },
  { value: 'half_year', label: 'Half a year', months: 6 },
  { value: 'yearly', label: 'Year', months: 12 },
  { value: 'custom', label: 'Other', months: 0 },
]
/**
 * The last day of a cycle, counted inclusively: a quarter from 2025-01-01 reaches 2025-04-01 after
 * three months, and one day back gives 2025-03-31. An unknown type and 'custom' both give
 * `undefined`, since 0 is falsy.
 */
const endOf = (start: Day, type: string) => {
  const months = types.find(({ value }) => value === type)?.months
  return months ? addDays(addMonths(start, months), -1) : undefined
}

/** The quarter that today lies in. */
function thisQuarter(): { name: string; start: Day } {
  const [year = '', month = ''] = localToday().split('-')
  // Month 08 gives 8 / 3 rounded up = 3, and the first month below is then (3 - 1) * 3 + 1 = 7.
  // Padding it to '07' keeps the start in the form of a `Day`, here the first of July under the
  // name "Q3" and the year.
  const quarter = Math.ceil(Number(month) / 3)
  const first = String((quarter - 1) * 3 + 1).padStart(2, '0')
  return { name: `Q${quarter} ${year}`, start: `${year}-${first}-01` }
}

function CycleDialog({
  place,
  opened,
  onClose,
}: {
  place: GoalPlace
  opened?: GoalCycle
  onClose: () => void
}) {
  const usual = thisQuarter()
  const [name, setName] = useState(opened?.name ?? usual.name)
  // These defaults belong together: 'quarterly' matches the quarter that fills the name and start,
  // and the end below is reckoned with the same type.
  const [type, setType] = useState(opened?.cycle_type ?? 'quarterly')
  const [start, setStart] = useState<Day | null>(opened?.start_date ?? usual.start)
  const [end, setEnd] = useState<Day | null>(
    opened?.end_date ?? endOf(usual.start, 'quarterly') ?? null,
  )
  const [status, setStatus] = useState(opened?.status ?? 'active')
  const organizationId = place.state.organization?.id ?? ''
  // Moves the end along when the start or the length changes. With a cleared start or the 'custom'
  // length there is nothing to reckon from, so the end stays as it was. Otherwise an end set by
  // hand is overwritten.
  const follow = (from: Day | null, kind: string) => {
    const next = from && endOf(from, kind)
    if (next) setEnd(next)
  }
  const remove = async () => {
    // `opened` is part of the condition so that TypeScript knows it is set once `agreed` has been
    // checked, which the use of `opened.id` below relies on.
    const agreed =
      opened &&
      (await confirm({
        title: `Delete ${opened.name}?`,
        description: 'Its goals stay, without a cycle.',
        confirmLabel: 'Delete',
        destructive: true,
      }))
    if (!agreed) return
    await cycleRecords.remove(opened.id)
    onClose()
  }
  return (
    <FormDialog
      isAdaptive
      title={opened ? 'Edit cycle' : 'New Cycle'}
      submitLabel={opened ? 'Save' : 'Create'}
      canSubmit={name.trim() !== ''}
      aside={
        opened && (
          <Button variant="ghost" className="text-destructive" onClick={remove}>
            Delete
          </Button>
        )
      }
      onSubmit={async () => {
        // Days are strings of the form year-month-day, so comparing them as text compares them in
        // time. Equal days pass, which allows a cycle of a single day. The error is keyed `end` to
        // match the name of the "Ends" field.
        if (!start || !end || end < start) return { end: 'It ends after it begins.' }
        const row = {
          organization_id: organizationId,
          name: name.trim(),
          cycle_type: type,
          start_date: start,
          end_date: end,
          status,
        }
        if (opened) await cycleRecords.save(opened, row)
        else place.selectCycle((await cycleRecords.add(row)).id)
      }}
      onClose={onClose}
    >
      <Field label="Name" name="name">
        <Input name="name" value={name} onValueChange={setName} />
      </Field>
      <Field label="Length">
        <Select
          value={type}
          onValueChange={(next) => {
            setType(next)
            // The new type is passed on directly because the state still holds the old one until
            // the next render. The start picker below does the same with its day.
            follow(start, next)
          }}
          options={types}
        />
      </Field>
      <Field label="Begins">
        <DatePicker
          value={start}
          onValueChange={(next) => {
            setStart(next)
            follow(next, type)
          }}
        />
      </Field>
      <Field label="Ends" name="end">
        <DatePicker value={end} onValueChange={setEnd} />
      </Field>
      <Field label="Status">
        <Select
          value={status}
          onValueChange={setStatus}
          options={Object.entries(cycleStatuses).map(([value, look]) => ({
            value,
            label: look?.label,
          }))}
        />
      </Field>
    </FormDialog>
  )
}
