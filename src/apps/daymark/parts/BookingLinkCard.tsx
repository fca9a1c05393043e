/*
 * Shows the reader's booking link with a button to copy it, or an invitation to set one up while
 * they have none. Both open the same dialog, which gets the present name if there is one.
 */
import { Check, Copy, Link2 } from 'lucide-react'
import { useState } from 'react'
import { Button } from '#core/ui/Button.tsx'
import { copyText } from '#core/ui/copyText.ts'
import { BookingUsernameDialog } from './BookingUsernameDialog.tsx'
import { bookingLink, useBookingName } from './useDaymark.ts'

/** The link that customers get, at the foot of the sidebar. */
export function BookingLinkCard() {
  const name = useBookingName()
  // The dialog is mounted only while this is true, so each opening starts from the present name
  // and not from what was typed last time.
  const [isChoosing, setChoosing] = useState(false)
  const [isCopied, setCopied] = useState(false)
  // Undefined means that the name is not known yet, null that there is none. Without this line,
  // the invitation would flash up for people who have a name.
  if (name === undefined) return null
  const copy = async () => {
    // The check mark appears only if `copyText` reports success, and goes after two seconds.
    if (!(await copyText(bookingLink(name ?? ''), 'Booking link copied!'))) return
    setCopied(true)
    setTimeout(() => setCopied(false), 2000)
  }
  return (
    <div className="mt-auto flex flex-col gap-2 border-t px-2 py-3">
      {name ? (
        <>
          <p className="text-muted-foreground text-xs">Your booking link</p>
          <button
            type="button"
            title="Choose another name"
            className="truncate text-left font-mono text-xs hover:text-primary"
            onClick={() => setChoosing(true)}
          >
            /book/{name}
          </button>
          <Button variant="outline" size="sm" onClick={copy}>
            {isCopied ? <Check aria-hidden /> : <Copy aria-hidden />}
            {isCopied ? 'Copied!' : 'Copy Link'}
          </Button>
        </>
      ) : (
        <>
          <p className="text-muted-foreground text-xs">
            Set up your booking link to share with others
          </p>
          <Button variant="outline" size="sm" onClick={() => setChoosing(true)}>
            <Link2 aria-hidden /> Setup Link
          </Button>
        </>
      )}
      {isChoosing && (
        <BookingUsernameDialog
          currentUsername={name ?? undefined}
          onClose={() => setChoosing(false)}
        />
      )}
    </div>
  )
}
