/*
 * Shows the form in which a meeting is planned or changed, keeping its fields together as one
 * `MeetingForm` in local state. `formOf` fills it from a meeting, the fields alter it through
 * `change`, and on submit `mistakesIn` has to find nothing before the caller's `onSubmit` gets it.
 * Storing is left to that caller. Times stay 'HH:MM' in the state, whatever notation the reader
 * prefers.
 */
import { useState } from 'react'
import { DatePicker } from '#core/ui/DatePicker.tsx'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { Input, Textarea } from '#core/ui/Input.tsx'
import { useNotation } from '#core/ui/notation.ts'
import { Select } from '#core/ui/Select.tsx'
import { type Notation, writeTimeAs } from '#lib/notation.ts'
import type { WorkspaceMeeting } from '../records/meetings.ts'
import {
  formOf,
  type MeetingForm,
  meetingStartTimes,
  mistakesIn,
  recurrenceOptions,
  reminderOptions,
  withStart,
} from './meetingForm.ts'

interface ScheduleMeetingDialogProps {
  /** The one that is changed. */
  meeting?: WorkspaceMeeting
  /** What a new one begins with. */
  initial?: Partial<MeetingForm>
  /**
   * Called only with a form in which `mistakesIn` found nothing.
   */
  onSubmit: (form: MeetingForm) => Promise<unknown>
  /**
   * Handed on to `FormDialog`; nothing here calls it directly, not even after a successful submit.
   */
  onClose: () => void
}

/** Times in half hours, and whatever else a meeting has already. */
const timesWith = (own: string, format: Notation['time_format']) =>
  [...new Set([...meetingStartTimes, own])].sort().map((time) => {
    // The set drops `own` when it falls on a half hour: '09:00' leaves 48 choices, '09:10' makes
    // 49 and sorts between '09:00' and '09:30'. Sorting as text gives the order of the day because
    // hours have two digits.
    const [hours = 0, minutes = 0] = time.split(':').map(Number)
    // Only the label follows the reader's notation. The value goes into the form as it is, where
    // the schema and `withStart` split it at the colon.
    return { value: time, label: writeTimeAs([hours, minutes], format) }
  })

/** Plans a meeting of the workspace, or changes one. */
export function ScheduleMeetingDialog({
  meeting,
  initial,
  onSubmit,
  onClose,
}: ScheduleMeetingDialogProps) {
  // Built once, when the dialog mounts: a later change of `meeting` or `initial` does not
  // overwrite what is being typed. `initial` is spread last and so wins over the meeting. With
  // neither, the form has no day, runs from 09:00 to 09:30 and reminds 10 minutes before.
  const [form, setForm] = useState<MeetingForm>(() => ({ ...formOf(meeting), ...initial }))
  // Merges into the latest state, not the rendered one, so two changes in a row both hold.
  const change = (values: Partial<MeetingForm>) => setForm((before) => ({ ...before, ...values }))
  const { time_format } = useNotation().notation
  // Governs the last day only. Ending the repetition disables that field but keeps its value in
  // the form; `rowOf` then stores null for it, and choosing a rhythm again brings the day back.
  const isSeries = form.recurrenceType !== 'none'
  // Another start goes through `withStart`, so the end moves along: 09:00 to 09:30, begun at
  // 14:00, ends at 14:30. Reminder minutes are text in the select, with 'null' for none; without
  // the check for it, `Number('null')` would put NaN into the form, which the schema refuses. An
  // empty day is '' in the form but null for the picker.
  return (
    <FormDialog
      title={meeting ? 'Edit meeting' : 'Plan a meeting'}
      submitLabel={meeting ? 'Save' : 'Plan'}
      onClose={onClose}
      onSubmit={async () => {
        // Keyed by the form's field names, which the `name` of the fields below repeats. An
        // otherwise valid form from 09:30 to 09:00 gives a single entry, under `endTime`.
        const mistakes = mistakesIn(form)
        if (Object.keys(mistakes).length > 0) return mistakes
        // Awaited, so that the submit stays pending until the caller is done, and a rejection
        // passes on to `FormDialog`.
        await onSubmit(form)
      }}
    >
      <Field label="Title" name="title" className="col-span-2">
        <Input
          dir="auto"
          maxLength={300}
          value={form.title}
          onValueChange={(title) => change({ title })}
        />
      </Field>
      <Field label="Day" name="date" className="col-span-2">
        <DatePicker
          value={form.date || null}
          onValueChange={(date) => change({ date: date ?? '' })}
        />
      </Field>
      <Field label="From" name="startTime">
        <Select
          value={form.startTime}
          onValueChange={(startTime) => change(withStart(form, startTime))}
          options={timesWith(form.startTime, time_format)}
        />
      </Field>
      <Field label="To" name="endTime">
        <Select
          value={form.endTime}
          onValueChange={(endTime) => change({ endTime })}
          options={timesWith(form.endTime, time_format)}
        />
      </Field>
      <Field label="Repeats">
        <Select
          value={form.recurrenceType}
          onValueChange={(recurrenceType) => change({ recurrenceType })}
          options={recurrenceOptions}
        />
      </Field>
      <Field
        label="Last day"
        name="recurrenceEndDate"
        disabled={!isSeries}
        help={isSeries && 'Without one it goes on.'}
      >
        <DatePicker
          disabled={!isSeries}
          min={form.date || undefined}
          value={form.recurrenceEndDate || null}
          onValueChange={(day) => change({ recurrenceEndDate: day ?? '' })}
        />
      </Field>
      <Field label="Reminder">
        <Select
          value={String(form.reminderMinutes)}
          onValueChange={(minutes) =>
            change({ reminderMinutes: minutes === 'null' ? null : Number(minutes) })
          }
          options={reminderOptions.map(({ value, label }) => ({ value: String(value), label }))}
        />
      </Field>
      <Field label="Place" optional>
        <Input
          maxLength={500}
          value={form.location}
          onValueChange={(location) => change({ location })}
        />
      </Field>
      <Field label="Video link" name="meetingLink" optional className="col-span-2">
        <Input
          maxLength={2000}
          placeholder="https://"
          value={form.meetingLink}
          onValueChange={(link) => change({ meetingLink: link.trim() })}
        />
      </Field>
      <Field
        label="What it is about"
        optional
        className="col-span-2"
        help="Whoever is named by “@Name” is reminded, and counts as busy."
      >
        <Textarea
          dir="auto"
          maxLength={10_000}
          value={form.description}
          onChange={({ target }) => change({ description: target.value })}
        />
      </Field>
    </FormDialog>
  )
}
