/*
 * Edits the fields of a milestone in local state and hands them to `onSave` on submit, for a new
 * milestone as well as an existing one. Whether a milestone was passed decides the wording and the
 * starting values; storing the result is up to the caller.
 */
import { useState } from 'react'
import { ColorPalette } from '#core/ui/ColorPalette.tsx'
import { DatePicker } from '#core/ui/DatePicker.tsx'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { Input, Textarea } from '#core/ui/Input.tsx'
import { workstepColors } from '../records/configs.ts'
import type { WorkstepMilestone } from '../records/lists.ts'

type MilestoneValues = Pick<WorkstepMilestone, 'name' | 'description' | 'due_date' | 'color'>

interface MilestoneDialogProps {
  milestone?: WorkstepMilestone
  /**
   * Gets the cleaned values: the name is trimmed, and a description of nothing but spaces becomes
   * null.
   */
  onSave: (values: MilestoneValues) => Promise<unknown>
  onClose: () => void
}

export function MilestoneDialog({ milestone, onSave, onClose }: MilestoneDialogProps) {
  // The props are read on mount only, so showing another milestone needs a fresh mount. A name of
  // spaces alone keeps the form from being submitted.
  const [name, setName] = useState(milestone?.name ?? '')
  const [description, setDescription] = useState(milestone?.description ?? '')
  // Null stands for no due date.
  const [due, setDue] = useState(milestone?.due_date ?? null)
  const [color, setColor] = useState(milestone?.color ?? '#d946ef')
  return (
    <FormDialog
      title={milestone ? 'Edit Milestone' : 'Create Milestone'}
      submitLabel={milestone ? 'Save' : 'Create'}
      canSubmit={name.trim() !== ''}
      onSubmit={async () => {
        // Awaited, so the submit ends only when saving has, and a failure reaches FormDialog.
        await onSave({
          name: name.trim(),
          description: description.trim() || null,
          due_date: due,
          color,
        })
      }}
      onClose={onClose}
    >
      <Field label="Name" className="col-span-2">
        <Input
          value={name}
          maxLength={300}
          placeholder="v1.0 Launch"
          onChange={(event) => setName(event.target.value)}
        />
      </Field>
      <Field label="Description" className="col-span-2">
        <Textarea
          value={description}
          rows={3}
          placeholder="What does this milestone represent?"
          onChange={(event) => setDescription(event.target.value)}
        />
      </Field>
      <Field label="Due Date">
        <DatePicker value={due} onValueChange={setDue} />
      </Field>
      <Field label="Color" className="col-span-2">
        <ColorPalette label="Color" value={color} onChange={setColor} presets={workstepColors} />
      </Field>
    </FormDialog>
  )
}
