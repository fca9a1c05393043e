/*
 * Holds the form for a new or existing sprint and hands the cleaned values to `onSave`. The caller
 * decides whether that means adding or updating; here the presence of `sprint` changes the wording
 * and the starting values.
 */
import { useState } from 'react'
import { DatePicker } from '#core/ui/DatePicker.tsx'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { Input, Textarea } from '#core/ui/Input.tsx'
import type { WorkstepSprint } from '../records/lists.ts'

type SprintValues = Pick<WorkstepSprint, 'name' | 'goal' | 'start_date' | 'end_date'>

interface SprintDialogProps {
  sprint?: WorkstepSprint
  onSave: (values: SprintValues) => Promise<unknown>
  onClose: () => void
}

export function SprintDialog({ sprint, onSave, onClose }: SprintDialogProps) {
  // The starting values are read on mount alone, so a different `sprint` needs a fresh mount to
  // show up.
  const [name, setName] = useState(sprint?.name ?? '')
  const [goal, setGoal] = useState(sprint?.goal ?? '')
  const [start, setStart] = useState(sprint?.start_date ?? null)
  const [end, setEnd] = useState(sprint?.end_date ?? null)
  return (
    <FormDialog
      title={sprint ? 'Edit Sprint' : 'Create Sprint'}
      submitLabel={sprint ? 'Save' : 'Create'}
      canSubmit={name.trim() !== ''}
      onSubmit={async () => {
        // The key `end` matches the name of the End Date field, which ties the message to it. A
        // start on the 10th with an end on the 7th is refused; the same day for both passes, and
        // so does a missing date.
        if (start && end && end < start) return { end: 'It ends before it begins.' }
        await onSave({
          name: name.trim(),
          goal: goal.trim() || null,
          start_date: start,
          end_date: end,
        })
      }}
      onClose={onClose}
    >
      <Field label="Name" className="col-span-2">
        <Input
          value={name}
          maxLength={300}
          placeholder="Sprint 1"
          onChange={(event) => setName(event.target.value)}
        />
      </Field>
      <Field label="Goal" className="col-span-2">
        <Textarea
          value={goal}
          rows={3}
          placeholder="What do you want to achieve?"
          onChange={(event) => setGoal(event.target.value)}
        />
      </Field>
      <Field label="Start Date">
        <DatePicker value={start} onValueChange={setStart} />
      </Field>
      <Field label="End Date" name="end">
        <DatePicker name="end" value={end} onValueChange={setEnd} />
      </Field>
    </FormDialog>
  )
}
