/*
 * Asks for confirmation and an optional reason before bookings are cancelled or declined. The
 * wording follows the status and the number of bookings, and all of them are settled in one call
 * with the same reason.
 */
import { useState } from 'react'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { Textarea } from '#core/ui/Input.tsx'
import { plural } from '#lib/text.ts'
import { type Booking, settleBookings } from '../records/bookings.ts'

export interface Ending {
  bookings: readonly Booking[]
  status: 'cancelled' | 'rejected'
}

/** Cancels or declines, once it is clear that each guest gets a letter, and with a word to them. */
export function EndDialog({
  ending: { bookings, status },
  onClose,
}: {
  ending: Ending
  onClose: () => void
}) {
  const [reason, setReason] = useState('')
  // Set only for exactly one booking, and then it selects the singular wording and the guest's
  // name. For several, the button reads "Cancel bookings" or "Decline requests".
  const [only] = bookings.length === 1 ? bookings : []
  const verb = status === 'cancelled' ? 'Cancel' : 'Decline'
  const noun = status === 'cancelled' ? 'booking' : 'request'
  return (
    <FormDialog
      title={only ? `${verb} this ${noun}?` : `${verb} ${plural(bookings.length, noun)}?`}
      description={`A letter tells ${only?.guest_name ?? plural(bookings.length, 'guest')}, and the time is free again.`}
      submitLabel={`${verb} ${only ? noun : `${noun}s`}`}
      closeLabel="Keep"
      size="sm"
      destructive
      onClose={onClose}
      onSubmit={async () => {
        const ids = bookings.map(({ id }) => id)
        // A reason of nothing but spaces is trimmed, so it is passed on like one left blank.
        await settleBookings(ids, status, reason.trim())
      }}
    >
      <Field label="Why?" optional help="It stands in the letter.">
        <Textarea
          dir="auto"
          maxLength={2000}
          value={reason}
          onChange={({ target }) => setReason(target.value)}
        />
      </Field>
    </FormDialog>
  )
}
