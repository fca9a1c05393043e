import { useState } from 'react'
import { DatePicker } from '#core/ui/DatePicker.tsx'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { localToday } from '#lib/day.ts'
import { plural } from '#lib/text.ts'
import { acceptGrants, type OptionGrant } from '../records/grants.ts'

interface AcceptDialogProps {
  offers: readonly OptionGrant[]
  onClose: () => void
}

/** Records offers that were accepted on paper. */
export function AcceptDialog({ offers, onClose }: AcceptDialogProps) {
  const [day, setDay] = useState(localToday)
  const what =
    offers.length === 1
      ? `the grant of ${offers[0]!.recipient_name}`
      : plural(offers.length, 'grant')
  return (
    <FormDialog
      size="sm"
      title={`Mark ${what} as accepted`}
      submitLabel="Mark as accepted"
      onSubmit={async () => {
        await acceptGrants(
          offers.map(({ id }) => id),
          day,
        )
      }}
      onClose={onClose}
    >
      <Field label="Accepted on" name="day">
        <DatePicker
          required
          min={offers
            .map((grant) => grant.grant_date)
            .sort()
            .at(-1)}
          max={localToday()}
          value={day}
          onValueChange={(chosen) => chosen && setDay(chosen)}
        />
      </Field>
    </FormDialog>
  )
}
