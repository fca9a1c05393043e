/*
 * Lets the reader set or change their booking name. The dialog holds the typed text, has
 * `useNameState` judge it, and saves it with `saveBookingName`.
 */
import { useState } from 'react'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { BookingNameField, useNameState } from './BookingNameField.tsx'
import { saveBookingName } from './bookingName.ts'
import { useDaymark } from './useDaymark.ts'

interface BookingUsernameDialogProps {
  currentUsername?: string
  onClose: () => void
}

/** A name that somebody had leads to them for good, so that nobody else gets their customers. */
export function BookingUsernameDialog({ currentUsername, onClose }: BookingUsernameDialogProps) {
  const { userId } = useDaymark()
  const [name, setName] = useState(currentUsername ?? '')
  // Saving needs `isFree` to be exactly true, so a name still being checked cannot be sent. The
  // reader's own unchanged name counts as free.
  const state = useNameState(name, currentUsername)
  return (
    <FormDialog
      title="Set Your Booking URL"
      description="Choose a unique username for your public booking page. Others can use this link to schedule meetings with you."
      submitLabel="Save Username"
      size="sm"
      canSubmit={Boolean(userId) && state.isFree === true}
      onClose={onClose}
      onSubmit={async () => {
        // Awaited, so the dialog's promise settles only when the saving has.
        if (userId) await saveBookingName(userId, name)
      }}
    >
      <BookingNameField value={name} state={state} onChange={setName} />
    </FormDialog>
  )
}
