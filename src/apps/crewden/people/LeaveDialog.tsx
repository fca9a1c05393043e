import { useState } from 'react'
import { DatePicker } from '#core/ui/DatePicker.tsx'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { Select } from '#core/ui/Select.tsx'
import { type Day, localToday } from '#lib/day.ts'
import { hasLeft, leave, type WholePerson } from '../records/people.ts'

interface LeaveDialogProps {
  person: WholePerson
  onClose: () => void
}

const ways = [
  { value: 'resigned' as const, label: 'They resigned' },
  { value: 'terminated' as const, label: 'The company ended it' },
]

export function LeaveDialog({ person, onClose }: LeaveDialogProps) {
  const [lastDay, setLastDay] = useState<Day | null>(
    person.leaves_as || hasLeft(person) ? (person.termination_date ?? null) : localToday(),
  )
  const [way, setWay] = useState<(typeof ways)[number]['value']>(
    [person.leaves_as, person.employment_status].includes('terminated') ? 'terminated' : 'resigned',
  )
  return (
    <FormDialog
      title={`${person.first_name} leaves`}
      description="Pay and vesting end with the last day. Until then only HR, payroll and equity know of it."
      submitLabel="Save last day"
      size="sm"
      onClose={onClose}
      onSubmit={async () => {
        await leave(person.id, lastDay!, way)
      }}
    >
      <Field label="Last day">
        <DatePicker required value={lastDay} onValueChange={setLastDay} />
      </Field>
      <Field label="How it came">
        <Select value={way} options={ways} onValueChange={setWay} />
      </Field>
    </FormDialog>
  )
}
