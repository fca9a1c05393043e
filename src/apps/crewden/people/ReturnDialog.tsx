/*
 * Asks on which day somebody starts again and hands that day to `comeBack`, starting from today.
 */
import { useState } from 'react'
import { DatePicker } from '#core/ui/DatePicker.tsx'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { type Day, localToday } from '#lib/day.ts'
import { comeBack, type WholePerson } from '../records/people.ts'

interface ReturnDialogProps {
  person: WholePerson
  onClose: () => void
}

export function ReturnDialog({ person, onClose }: ReturnDialogProps) {
  const [firstDay, setFirstDay] = useState<Day | null>(localToday())
  return (
    <FormDialog
      title={`${person.first_name} returns`}
      description="They get their old record back, with all that stands in it."
      submitLabel="Save first day"
      size="sm"
      onClose={onClose}
      onSubmit={async () => {
        // `firstDay` can be null in the state, so the `!` relies on `required` in the picker. With
        // null, `comeBack` wouldn't fail by itself: it would leave `p_first_day` out of the call.
        await comeBack(person.id, firstDay!)
      }}
    >
      <Field label="First day">
        <DatePicker required value={firstDay} onValueChange={setFirstDay} />
      </Field>
    </FormDialog>
  )
}
