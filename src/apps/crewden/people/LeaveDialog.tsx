/*
 * Records that somebody leaves, or changes what was recorded before. The fields start from the
 * person's record, live in local state while the dialog is open, and go to leave in one call on
 * submit. Who reports to the person decides whether a successor is asked for, and the place of
 * their account decides whether keeping it open is offered.
 */
import { useState } from 'react'
import { Checkbox } from '#core/ui/Checkbox.tsx'
import { Combobox } from '#core/ui/Combobox.tsx'
import { DatePicker } from '#core/ui/DatePicker.tsx'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { Select } from '#core/ui/Select.tsx'
import { type Day, localToday } from '#lib/day.ts'
import { hasLeft, leave, nameOf, type WholePerson } from '../records/people.ts'
import { useCrew } from '../records/useCrew.ts'
import { peopleOptions } from './peopleOptions.ts'

interface LeaveDialogProps {
  person: WholePerson
  onClose: () => void
}

const ways = [
  { value: 'resigned' as const, label: 'They resigned' },
  { value: 'terminated' as const, label: 'The company ended it' },
]
/**
 * The entry for no successor, put first in the list. Its empty value reaches leave as null.
 */
const nobody = { value: '', text: 'Nobody yet' }

/** Of an admin's account, the owners are asked once the day has passed. */
const afterwards = (place: string) =>
  place === 'owner' || place === 'admin'
    ? 'An owner is asked what becomes of it after the last day.'
    : 'After the last day they are a guest, with their payslips, papers and options.'

export function LeaveDialog({ person, onClose }: LeaveDialogProps) {
  const { people, choices } = useCrew()
  // Somebody already leaving or gone keeps the recorded day, so that opening the dialog to change
  // something else does not move it. Anybody else starts at today.
  const [lastDay, setLastDay] = useState<Day | null>(
    person.leaves_as || hasLeft(person) ? (person.termination_date ?? null) : localToday(),
  )
  // Either field may say that the company ended it: leaves_as for a departure still ahead,
  // employment_status for one already recorded. Every other value starts as resigned.
  const [status, setStatus] = useState<(typeof ways)[number]['value']>(
    [person.leaves_as, person.employment_status].includes('terminated') ? 'terminated' : 'resigned',
  )
  const [keepsAccess, setKeepsAccess] = useState(person.keeps_access ?? false)
  // A successor chosen earlier keeps the field visible even when nobody reports to this person any
  // more, so the choice can still be seen and taken back.
  const [successorId, setSuccessorId] = useState(person.successor_id ?? '')
  const reports = people.filter((one) => one.manager_id === person.id && !hasLeft(one))
  // Up to six reports are named in full. From seven on, five names and a count are shown: seven
  // give five names and "2 others", so the count is at least two and the plural fits.
  const named = reports.slice(0, reports.length > 6 ? 5 : 6).map(nameOf)
  if (named.length < reports.length) named.push(`${reports.length - named.length} others`)
  const { place } = person
  return (
    <FormDialog
      title={`${person.first_name} leaves`}
      description="Pay and vesting end with the last day. Until then only HR, payroll and equity know of it."
      submitLabel="Save last day"
      size="sm"
      onClose={onClose}
      onSubmit={async () => {
        const successor = successorId || null
        // The day may be null in state, and the assertion leans on the picker being required.
        await leave(person.id, { lastDay: lastDay!, status, keepsAccess, successorId: successor })
      }}
    >
      <Field label="Last day">
        <DatePicker required value={lastDay} onValueChange={setLastDay} />
      </Field>
      <Field label="How it came">
        <Select value={status} options={ways} onValueChange={setStatus} />
      </Field>
      {(reports.length > 0 || successorId) && (
        <Field
          label="Who takes over"
          help={reports.length > 0 && `Then they report to them: ${named.join(', ')}.`}
        >
          <Combobox
            options={[nobody, ...peopleOptions(choices.filter(({ value }) => value !== person.id))]}
            most={100}
            value={successorId}
            onValueChange={setSuccessorId}
          />
        </Field>
      )}
      {place && place !== 'guest' && (
        <Checkbox
          label={`Their account stays open, as ${place}`}
          description={keepsAccess ? 'As for a founder who stays an investor.' : afterwards(place)}
          checked={keepsAccess}
          onCheckedChange={setKeepsAccess}
        />
      )}
    </FormDialog>
  )
}
