import { BackendError } from '#core/data/errors.ts'
import { Button } from '#core/ui/Button.tsx'
import { Notice } from '#core/ui/Notice.tsx'
import { readObject } from '#lib/read.ts'
import { friendlyErrorMessage } from '../../kit/friendlyErrorMessage.ts'

interface PostingFailureProps {
  error: unknown
  fallback?: string
  /** Posts the line all the same, and keeps what was paid too much for the contact. */
  onKeepCredit: () => void
}

/** Why a line wasn't posted, with the way on where there is one. */
export function PostingFailure({ error, fallback, onKeepCredit }: PostingFailureProps) {
  if (!error) return null
  const isTooMuch =
    error instanceof BackendError && readObject(error.cause).details === 'more_than_owed'
  return (
    <Notice
      tone="destructive"
      actions={
        isTooMuch && (
          <Button size="sm" variant="outline" onClick={onKeepCredit}>
            Keep the rest as credit
          </Button>
        )
      }
    >
      {friendlyErrorMessage(error, fallback)}
    </Notice>
  )
}
