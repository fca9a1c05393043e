/*
 * Creates or edits one date of the practice: a deadline, meeting, milestone or other kind from
 * eventTypes. All fields live in a single form object that starts from the event, or from the
 * caller's hints for a new one, and is changed by merging. A milestone is treated apart: it may
 * lack a day, and its clock and place fields are hidden. Saving checks the title, day and times in
 * turn, turns blanks into null and passes the event along with the new values.
 */
import { useState } from 'react'
import { Checkbox } from '#core/ui/Checkbox.tsx'
import { DatePicker } from '#core/ui/DatePicker.tsx'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { Input, Textarea } from '#core/ui/Input.tsx'
import { Select } from '#core/ui/Select.tsx'
import { TimezonePicker } from '#core/ui/TimezonePicker.tsx'
import { useWorkspace } from '#core/workspaces/WorkspaceProvider.tsx'
import { type Day, localToday } from '#lib/day.ts'
import { ColleagueInput } from '../parts/ColleagueInput.tsx'
import { MatterInput } from '../parts/MatterInput.tsx'
import { useJuriva } from '../parts/useJuriva.ts'
import { type PracticeEvent, practiceEvents } from '../records/events.ts'
import type { Matter } from '../records/matters.ts'
import { eventTypes } from './eventTypes.ts'

/**
 * Built once at module load, since eventTypes does not depend on any state. The icon is renamed to
 * Icon because JSX takes a lowercase tag for an HTML element.
 */
const typeOptions = Object.entries(eventTypes).map(([value, { label, icon: Icon }]) => ({
  value,
  label,
  icon: <Icon aria-hidden />,
}))

interface EventDialogProps {
  /**
   * Absent for a new date. Where it is given, its own values win over type, day and matter, and
   * the dialog offers Delete.
   */
  event?: PracticeEvent
  /** Of a new one. */
  type?: string
  /**
   * Proposed day of a new date, such as the one the calendar is showing; not used when editing.
   */
  day?: Day
  /** Whose date it is, where that is clear. */
  matter?: Matter
  /**
   * Runs after a deletion has gone through too, not just when the dialog is dismissed.
   */
  onClose: () => void
}

/** Enters a date as calendar and clock show it at the court. */
export function EventDialog({ event, type = 'deadline', day, matter, onClose }: EventDialogProps) {
  const { scopeId } = useJuriva()
  const { currentWorkspace } = useWorkspace()
  // Read on the first render only, so later changes to the props do not reach a form that is
  // already open. Times are cut to five characters, '09:30:00' becoming '09:30', to suit a time
  // input. The day tests event itself rather than using ??, so a milestone saved without a day
  // stays without one instead of being given today. The zone comes from the event, then the
  // workspace, then the browser. A new milestone starts out visible to the client, other kinds do
  // not.
  const [form, setForm] = useState({
    title: event?.title ?? '',
    event_type: event?.event_type ?? type,
    matter_id: event?.matter_id ?? matter?.id ?? '',
    starts_on: event ? event.starts_on : (day ?? (type === 'milestone' ? null : localToday())),
    start_time: event?.start_time?.slice(0, 5) ?? '',
    end_time: event?.end_time?.slice(0, 5) ?? '',
    zone:
      event?.zone || currentWorkspace?.timezone || Intl.DateTimeFormat().resolvedOptions().timeZone,
    location: event?.location ?? '',
    owner_id: event?.owner_id ?? '',
    description: event?.description ?? '',
    is_urgent: event?.is_urgent ?? false,
    for_client: event?.for_client ?? type === 'milestone',
  })
  // Merges into the state held at that moment, not the one from this render, so two changes in
  // quick succession do not undo each other.
  const change = (values: Partial<typeof form>) => setForm((held) => ({ ...held, ...values }))
  // Follows the kind chosen in the form, not the type prop, so switching the kind shows or hides
  // the clock fields at once. The client box keeps its value when the kind changes, as its default
  // was settled at the start.
  const isStep = form.event_type === 'milestone'

  // Returns an object keyed by field name at the first problem, and nothing once saved. The keys
  // must match the name given to each Field below.
  const save = async () => {
    const { start_time, end_time } = form
    // Trimmed for the test, so a title of spaces alone is refused.
    if (!form.title.trim()) return { title: 'Enter a title.' }
    if (!form.starts_on && !isStep) return { starts_on: 'Choose a day.' }
    // An end needs a beginning, while a beginning may stand alone. This check comes first so that
    // the next one has two times to compare.
    if (end_time && !start_time) return { start_time: 'When does it begin?' }
    // Compares text, which works because both are zero-padded 24-hour times: '09:30' sorts before
    // '11:00'. An end equal to the start passes; one past midnight, such as 22:00 to 01:00, is
    // refused.
    if (end_time && end_time < start_time) return { end_time: 'It ends before it begins.' }
    // The form is spread first so that the lines after it can replace its blanks with null; put
    // last, it would bring the empty strings back. For a new date event is undefined.
    await practiceEvents.save(event, {
      ...form,
      workspace_id: scopeId ?? '',
      matter_id: form.matter_id || null,
      start_time: start_time || null,
      end_time: end_time || null,
      location: form.location.trim() || null,
      owner_id: form.owner_id || null,
      description: form.description.trim() || null,
    })
  }
  return (
    <FormDialog
      title={event ? 'Edit date' : isStep ? 'New milestone' : 'New date'}
      submitLabel="Save"
      onSubmit={save}
      onClose={onClose}
      aside={
        event && (
          <button
            type="button"
            className="text-destructive text-sm hover:underline"
            onClick={() => void practiceEvents.remove(event.id).then(onClose)}
          >
            Delete
          </button>
        )
      }
    >
      <Field label="Title" name="title" className="col-span-2">
        <Input value={form.title} onValueChange={(title) => change({ title })} />
      </Field>
      <Field label="Kind">
        <Select
          value={form.event_type}
          options={typeOptions}
          onValueChange={(event_type) => change({ event_type })}
        />
      </Field>
      <Field label="Day" name="starts_on" optional={isStep}>
        <DatePicker
          value={form.starts_on}
          onValueChange={(starts_on) => change({ starts_on: starts_on ?? null })}
        />
      </Field>
      {!matter && (
        <Field label="Matter" optional className="col-span-2">
          <MatterInput
            value={form.matter_id}
            onValueChange={(matter_id) => change({ matter_id })}
          />
        </Field>
      )}
      {!isStep && (
        <>
          <Field label="From" name="start_time" optional>
            <Input
              type="time"
              value={form.start_time}
              onValueChange={(start_time) => change({ start_time })}
            />
          </Field>
          <Field label="Until" name="end_time" optional>
            <Input
              type="time"
              value={form.end_time}
              onValueChange={(end_time) => change({ end_time })}
            />
          </Field>
          <Field label="Clock" help="The time is the one that this clock shows.">
            <TimezonePicker value={form.zone} onChange={(zone) => change({ zone })} />
          </Field>
          <Field label="Place" optional>
            <Input
              value={form.location}
              placeholder="Court, room"
              onValueChange={(location) => change({ location })}
            />
          </Field>
        </>
      )}
      <Field label="Who is told" help="Else whoever is responsible for the matter.">
        <ColleagueInput value={form.owner_id} onValueChange={(owner_id) => change({ owner_id })} />
      </Field>
      <Field label="Notes" optional className="col-span-2">
        <Textarea
          value={form.description}
          onChange={({ target }) => change({ description: target.value })}
        />
      </Field>
      <div className="col-span-2 flex flex-wrap gap-x-6 gap-y-2">
        <Checkbox
          label="Urgent"
          checked={form.is_urgent}
          onCheckedChange={(is_urgent) => change({ is_urgent })}
        />
        <Checkbox
          label="The client sees it"
          checked={form.for_client}
          onCheckedChange={(for_client) => change({ for_client })}
        />
      </div>
    </FormDialog>
  )
}
