/*
 * Takes the details of a new employee and passes them to `hire`, with a salary if one was entered.
 * The form can start empty or from what an application already says, and the application's id goes
 * along separately. Initial values are read once on mounting, so a caller must have the applicant
 * ready before it renders the dialog.
 */
import { useQuery } from '@tanstack/react-query'
import { useState } from 'react'
import { Combobox } from '#core/ui/Combobox.tsx'
import { DatePicker } from '#core/ui/DatePicker.tsx'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { Input } from '#core/ui/Input.tsx'
import { Select } from '#core/ui/Select.tsx'
import type { Day } from '#lib/day.ts'
import { typedNumber } from '#lib/number.ts'
import { departments, hire, type Person } from '../records/people.ts'
import { useCrew } from '../records/useCrew.ts'
import { employmentTypes } from './employment.ts'
import { peopleOptions } from './peopleOptions.ts'
import { SalaryField } from './SalaryField.tsx'

interface HireDialogProps {
  /** What an application says already. */
  applicant?: Partial<Person> & { id?: string }
  onClose: () => void
}

/** Adds somebody. Payroll and equity know of them at once. */
export function HireDialog({ applicant, onClose }: HireDialogProps) {
  const { workspaceId, choices, me, paidIn } = useCrew()
  const departmentList = useQuery(departments.list(workspaceId)).data ?? []
  // The id belongs to the application and not to the new person, so it is taken out here and must
  // not end up among the fields of `person`. The fallback object lets this work without an
  // applicant.
  const { id: applicantId, ...known } = applicant ?? { id: undefined }
  // Full time is only the default. An employment type in `known` replaces it, because it is spread
  // later.
  const [person, setPerson] = useState<Partial<Person>>({
    employment_type: 'full_time',
    ...known,
  })
  const [salary, setSalary] = useState('')
  // Called without a person, as there is no record yet. The user can still change the currency
  // next to the salary.
  const [currency, setCurrency] = useState(paidIn())
  const set = (change: Partial<Person>) => setPerson((before) => ({ ...before, ...change }))
  const text = (key: 'first_name' | 'last_name' | 'email' | 'job_title') => ({
    value: person[key] ?? '',
    onValueChange: (value: string) => set({ [key]: value }),
  })

  // Checks the names, drops what was left empty and hires. Returning mistakes ends it before
  // anything is written.
  const save = async () => {
    // A name of nothing but spaces counts as missing, too.
    const isMissing = (name: string | undefined) => (name?.trim() ? undefined : 'This is needed.')
    // The keys are the names of the two fields in the form.
    const mistakes = {
      first_name: isMissing(person.first_name),
      last_name: isMissing(person.last_name),
    }
    if (mistakes.first_name || mistakes.last_name) return mistakes
    // Leaves out empty texts and nulls, so the new record is given only what was filled in.
    const filled = Object.entries(person).filter(([, value]) => value !== '' && value !== null)
    // Null means that no salary is passed on. The check below is for null alone, so an amount of 0
    // still counts as one.
    const amount = typedNumber(salary)
    await hire(
      workspaceId!,
      Object.fromEntries(filled),
      amount === null ? null : { amount, currency },
      applicantId,
    )
  }

  return (
    <FormDialog
      title="Add New Employee"
      submitLabel="Add Employee"
      onSubmit={save}
      onClose={onClose}
    >
      <Field label="First Name" name="first_name">
        <Input required placeholder="Maya" {...text('first_name')} />
      </Field>
      <Field label="Last Name" name="last_name">
        <Input required placeholder="Lindqvist" {...text('last_name')} />
      </Field>
      <Field label="Email" optional className="col-span-2">
        <Input type="email" placeholder="maya@company.com" {...text('email')} />
      </Field>
      <Field label="Job Title" optional>
        <Input placeholder="Software Engineer" {...text('job_title')} />
      </Field>
      <Field label="Department" optional>
        <Select
          placeholder="Select department"
          value={person.department_id ?? null}
          onValueChange={(department_id) => set({ department_id })}
          options={departmentList.map(({ id, name }) => ({ value: id, label: name }))}
        />
      </Field>
      <Field label="Manager" optional>
        <Combobox
          options={peopleOptions(choices)}
          most={100}
          value={person.manager_id ?? null}
          onValueChange={(manager_id) => set({ manager_id })}
        />
      </Field>
      <Field label="Employment Type">
        <Select
          value={person.employment_type}
          onValueChange={(employment_type) => set({ employment_type })}
          options={employmentTypes}
        />
      </Field>
      <Field label="Hire Date" optional>
        <DatePicker
          value={person.hire_date ?? null}
          onValueChange={(hire_date: Day | null) => set({ hire_date })}
        />
      </Field>
      {me.edits_pay && (
        <SalaryField
          label="Salary a month"
          amount={salary}
          currency={currency}
          onAmount={setSalary}
          onCurrency={setCurrency}
        />
      )}
    </FormDialog>
  )
}
