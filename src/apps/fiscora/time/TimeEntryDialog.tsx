import { useState } from 'react'
import { useAuth } from '#core/session/AuthProvider.tsx'
import { Checkbox } from '#core/ui/Checkbox.tsx'
import { DatePicker } from '#core/ui/DatePicker.tsx'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { Input, Textarea } from '#core/ui/Input.tsx'
import { NumericInput } from '#core/ui/NumericInput.tsx'
import { type Day, localToday } from '#lib/day.ts'
import { formErrors } from '#lib/fieldIssues.ts'
import { numberText, toNumber } from '#lib/number.ts'
import { readHours } from '#lib/projects/hours.ts'
import { validateTimeEntry } from '#lib/projects/timeEntries.ts'
import { useCompanyContext } from '../frame/FinanceAppState.tsx'
import { useFinanceFormats } from '../frame/formats.ts'
import { ProjectSelect } from './ProjectSelect.tsx'
import { TaskSelect } from './TaskSelect.tsx'
import { createEntry, type StoredEntry, updateEntry } from './timeEntries.ts'
import { useUsualRate } from './usualRates.ts'

interface TimeEntryDialogProps {
  entry?: StoredEntry
  /** Where a new one begins. */
  start?: { projectId?: string | null; taskId?: string | null; date?: Day }
  onClose: () => void
}

export function TimeEntryDialog({ entry, start, onClose }: TimeEntryDialogProps) {
  const { currency, figure } = useFinanceFormats()
  const { companyId } = useCompanyContext()
  const { user } = useAuth()
  const usual = useUsualRate()
  const [values, setValues] = useState(() => ({
    project_id: entry?.project_id ?? start?.projectId ?? null,
    task_id: entry?.task_id ?? start?.taskId ?? null,
    date: entry?.date ?? start?.date ?? localToday(),
    description: entry?.description ?? '',
  }))
  const [hours, setHours] = useState(() => (entry ? figure(entry.hours) : ''))
  // Until someone types here, the rate follows the project.
  const [rate, setRate] = useState(entry && numberText(entry.rate))
  const [billable, setBillable] = useState(entry?.is_billable)
  const set = (changes: Partial<typeof values>) => setValues((now) => ({ ...now, ...changes }))
  const own = usual(values.project_id)

  const save = async () => {
    const row = {
      ...values,
      project_id: values.project_id ?? '',
      hours: readHours(hours) ?? Number.NaN,
      rate: rate === undefined ? own.rate : toNumber(rate),
      is_billable: billable ?? own.is_billable,
    }
    const issues = validateTimeEntry({ ...row, user_id: 'own' })
    if (issues.length > 0) return formErrors(issues)
    if (entry) await updateEntry({ id: entry.id, ...row })
    else await createEntry(companyId, user?.id, row)
  }

  return (
    <FormDialog
      title={entry ? 'Edit hours' : 'Log hours'}
      submitLabel="Save"
      onSubmit={save}
      onClose={onClose}
    >
      <Field label="Project" name="project_id">
        <ProjectSelect
          value={values.project_id}
          onValueChange={(project_id) => set({ project_id, task_id: null })}
        />
      </Field>
      <Field label="Task" optional>
        <TaskSelect
          projectId={values.project_id}
          value={values.task_id}
          onValueChange={(task_id) => set({ task_id })}
        />
      </Field>
      <Field label="Day" name="date">
        <DatePicker value={values.date} onValueChange={(date) => set({ date: date ?? '' })} />
      </Field>
      <Field label="Hours" name="hours" help="1.5 or 1:30">
        <Input value={hours} autoComplete="off" inputMode="decimal" onValueChange={setHours} />
      </Field>
      <Field label="Hourly rate" name="rate">
        <NumericInput
          value={rate ?? String(own.rate)}
          step="0.01"
          prefix={currency}
          onChange={setRate}
        />
      </Field>
      <Checkbox
        className="mt-7"
        label="Billable"
        checked={billable ?? own.is_billable}
        onCheckedChange={setBillable}
      />
      <Field label="What was done" name="description" optional className="col-span-2">
        <Textarea
          value={values.description}
          onChange={({ target }) => set({ description: target.value })}
        />
      </Field>
    </FormDialog>
  )
}
