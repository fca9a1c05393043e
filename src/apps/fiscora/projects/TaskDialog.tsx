import { useState } from 'react'
import { DatePicker } from '#core/ui/DatePicker.tsx'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { Input } from '#core/ui/Input.tsx'
import { NumericInput } from '#core/ui/NumericInput.tsx'
import { Select } from '#core/ui/Select.tsx'
import { numberText, typedNumber } from '#lib/number.ts'
import { useCompanyWorkspaceMembers } from './projectMembers.ts'
import { type ProjectTask, useProjectTasks } from './projectTasks.ts'

interface TaskDialogProps {
  task: ProjectTask
  onClose: () => void
}

export function TaskDialog({ task, onClose }: TaskDialogProps) {
  const { updateTask } = useProjectTasks(task.project_id)
  const people = useCompanyWorkspaceMembers()
  const [name, setName] = useState(task.name)
  const [assignee, setAssignee] = useState(task.assignee_id ?? '')
  const [due, setDue] = useState(task.due_date)
  const [estimate, setEstimate] = useState(numberText(task.estimated_hours))
  const save = async () => {
    if (!name.trim()) return { name: 'Task name is required' }
    await updateTask({
      id: task.id,
      name: name.trim(),
      assignee_id: assignee || null,
      due_date: due,
      estimated_hours: typedNumber(estimate),
    })
  }
  return (
    <FormDialog title="Edit task" submitLabel="Save" onSubmit={save} onClose={onClose}>
      <Field label="Name" name="name" className="col-span-2">
        <Input value={name} maxLength={200} autoComplete="off" onValueChange={setName} />
      </Field>
      <Field label="Who does it" optional>
        <Select
          value={assignee}
          options={[
            { value: '', label: 'Nobody yet' },
            ...people.map((person) => ({ value: person.userId, label: person.name })),
          ]}
          onValueChange={setAssignee}
        />
      </Field>
      <Field label="Due" optional>
        <DatePicker value={due} onValueChange={setDue} />
      </Field>
      <Field label="Estimate" optional>
        <NumericInput value={estimate} step="0.25" suffix="hours" onChange={setEstimate} />
      </Field>
    </FormDialog>
  )
}
