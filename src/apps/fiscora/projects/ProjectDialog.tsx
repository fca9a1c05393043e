import { useState } from 'react'
import { Checkbox } from '#core/ui/Checkbox.tsx'
import { DatePicker } from '#core/ui/DatePicker.tsx'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { Input, Textarea } from '#core/ui/Input.tsx'
import { NumericInput } from '#core/ui/NumericInput.tsx'
import { Select } from '#core/ui/Select.tsx'
import { formErrors } from '#lib/fieldIssues.ts'
import { numberText, typedNumber } from '#lib/number.ts'
import {
  type ProjectStatus,
  projectStatuses,
  projectStatusLabels,
  projectSteps,
} from '#lib/projects/projectStatus.ts'
import { validateProject } from '#lib/projects/validateProject.ts'
import { useFinanceFormats } from '../frame/formats.ts'
import { ContactPicker } from '../trade/ContactPicker.tsx'
import { type FinanceProject, useProjects } from './projects.ts'

interface ProjectDialogProps {
  project?: FinanceProject
  onSaved?: (id: string) => void
  onClose: () => void
}

export function ProjectDialog({ project, onSaved, onClose }: ProjectDialogProps) {
  const { currency } = useFinanceFormats()
  const { createProject, updateProject } = useProjects()
  const [values, setValues] = useState(() => ({
    name: project?.name ?? '',
    description: project?.description ?? '',
    contact_id: project?.contact_id ?? null,
    status: (project?.status ?? 'active') as ProjectStatus,
    budget: numberText(project?.budget),
    default_rate: numberText(project?.default_rate),
    retainer_amount: numberText(project?.retainer_amount),
    start_date: project?.start_date ?? null,
    end_date: project?.end_date ?? null,
    is_billable: project?.is_billable ?? true,
    budget_alert_threshold: numberText(project?.budget_alert_threshold ?? 80),
    budget_alert_enabled: project?.budget_alert_enabled ?? true,
  }))
  const set = (changes: Partial<typeof values>) => setValues((now) => ({ ...now, ...changes }))
  const statuses = project
    ? projectStatuses.filter(
        (status) =>
          status === project.status ||
          projectSteps[project.status as ProjectStatus]?.includes(status),
      )
    : (['active', 'on_hold'] as const)
  const money = (key: 'budget' | 'default_rate' | 'retainer_amount') => (
    <NumericInput
      value={values[key]}
      {...(key === 'default_rate' ? { step: '0.01' } : { currency })}
      prefix={currency}
      onChange={(next) => set({ [key]: next })}
    />
  )

  const save = async () => {
    const { name, description, status, ...rest } = values
    const row = {
      ...rest,
      name: name.trim(),
      description: description.trim() || null,
      budget: typedNumber(values.budget),
      default_rate: typedNumber(values.default_rate),
      retainer_amount: typedNumber(values.retainer_amount),
      budget_alert_threshold: Math.trunc(typedNumber(values.budget_alert_threshold) ?? 0) || 80,
    }
    const issues = validateProject(row)
    if (issues.length > 0) return formErrors(issues)
    if (project) {
      await updateProject({ id: project.id, ...row, ...(status !== project.status && { status }) })
    } else {
      const { id } = await createProject({ ...row, status })
      onSaved?.(id)
    }
  }

  return (
    <FormDialog
      title={project ? 'Edit project' : 'New project'}
      submitLabel={project ? 'Save' : 'Create project'}
      onSubmit={save}
      onClose={onClose}
    >
      <Field label="Name" name="name" className="col-span-2">
        <Input value={values.name} autoComplete="off" onValueChange={(name) => set({ name })} />
      </Field>
      <Field label="Customer" optional>
        <ContactPicker
          kind="customer"
          value={values.contact_id}
          onValueChange={(contact) => set({ contact_id: contact?.id ?? null })}
        />
      </Field>
      <Field label="Status" name="status">
        <Select
          value={values.status}
          options={statuses.map((value) => ({ value, label: projectStatusLabels[value] }))}
          onValueChange={(status) => set({ status })}
        />
      </Field>
      <Field label="Start" name="start_date" optional>
        <DatePicker value={values.start_date} onValueChange={(start_date) => set({ start_date })} />
      </Field>
      <Field label="End" name="end_date" optional>
        <DatePicker value={values.end_date} onValueChange={(end_date) => set({ end_date })} />
      </Field>
      <Field
        label="Hourly rate"
        name="default_rate"
        optional
        help="For people without one of their own."
      >
        {money('default_rate')}
      </Field>
      <Field label="Retainer" name="retainer_amount" optional>
        {money('retainer_amount')}
      </Field>
      <Field label="Budget" name="budget" optional>
        {money('budget')}
      </Field>
      <Field label="Warn when this much is used" name="budget_alert_threshold">
        <NumericInput
          value={values.budget_alert_threshold}
          step="1"
          suffix="%"
          onChange={(budget_alert_threshold) => set({ budget_alert_threshold })}
        />
      </Field>
      <Checkbox
        label="Its hours are billed"
        checked={values.is_billable}
        onCheckedChange={(is_billable) => set({ is_billable })}
      />
      <Checkbox
        label="Show budget warnings"
        checked={values.budget_alert_enabled}
        onCheckedChange={(budget_alert_enabled) => set({ budget_alert_enabled })}
      />
      <Field label="Description" optional className="col-span-2">
        <Textarea
          value={values.description}
          onChange={({ target }) => set({ description: target.value })}
        />
      </Field>
    </FormDialog>
  )
}
