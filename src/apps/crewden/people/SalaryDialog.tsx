/*
 * Collects a monthly amount, its currency, a first day and a reason, and saves them in one call to
 * `setSalary`. The fields begin with the person's present pay and today's date. They are copied
 * into state once, so a `person` that changes while the dialog is open doesn't overwrite what was
 * typed.
 */
import { useState } from 'react'
import { DatePicker } from '#core/ui/DatePicker.tsx'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { Input } from '#core/ui/Input.tsx'
import { type Day, localToday } from '#lib/day.ts'
import { numberText } from '#lib/number.ts'
import { setSalary, type WholePerson } from '../records/people.ts'
import { useCrew } from '../records/useCrew.ts'
import { SalaryField } from './SalaryField.tsx'

interface SalaryDialogProps {
  person: WholePerson
  onClose: () => void
}

export function SalaryDialog({ person, onClose }: SalaryDialogProps) {
  const { paidIn } = useCrew()
  const [currency, setCurrency] = useState(paidIn(person))
  // Stays text while it is typed and becomes a number on submit. `Number('')` is 0, so an empty
  // field would count as a salary of nothing if `required` didn't hold it back.
  const [salary, setTyped] = useState(numberText(person.salary))
  const [from, setFrom] = useState<Day | null>(localToday())
  const [reason, setReason] = useState('')
  return (
    <FormDialog
      title={`Salary of ${person.first_name}`}
      description="It holds from the day on that you choose. A pay run takes what held on its days."
      submitLabel="Save salary"
      size="sm"
      onClose={onClose}
      onSubmit={async () => {
        await setSalary(person.id, Number(salary), currency, from!, reason)
      }}
    >
      <SalaryField
        required
        label="A month"
        person={person}
        amount={salary}
        currency={currency}
        onAmount={setTyped}
        onCurrency={setCurrency}
      />
      <Field label="From">
        <DatePicker required value={from} onValueChange={setFrom} />
      </Field>
      <Field label="Why" optional>
        <Input value={reason} onValueChange={setReason} />
      </Field>
    </FormDialog>
  )
}
