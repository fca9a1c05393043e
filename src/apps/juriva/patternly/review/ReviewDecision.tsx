/*
 * Takes one reviewer's verdict on a template and sends it with a note and a revision number.
 * Approving works without a note; the two other answers stay disabled until the note has words in
 * it. The three buttons share the note and one busy flag, so a second answer can't be started from
 * them while the first is on its way.
 */
import { useState } from 'react'
import { Button } from '#core/ui/Button.tsx'
import { Field } from '#core/ui/Field.tsx'
import { Textarea } from '#core/ui/Input.tsx'
import { useBusy } from '#core/ui/useBusy.ts'
import { type ReviewDecision as Decision, decideReview } from '../records/reviews.ts'

/** The reader's own turn. It counts for the text as it stood when this came on screen. */
export function ReviewDecision({ id, revision }: { id: string; revision: number }) {
  // useState keeps only its first value: if the prop goes from 4 to 5 while this is open, the
  // decision still carries 4.
  const [seen] = useState(revision)
  const [note, setNote] = useState('')
  const [busy, run] = useBusy()
  const decide = (decision: Decision) =>
    run(() => decideReview({ id, decision, note, revision: seen }).catch(() => {}))
  // Spaces and line breaks alone don't count as a reason.
  const lacksReason = !note.trim()
  return (
    <div className="flex flex-col gap-3">
      <Field label="Note" optional help="To reject it or ask for changes, say why.">
        <Textarea
          dir="auto"
          rows={2}
          maxLength={10_000}
          value={note}
          onChange={({ target }) => setNote(target.value)}
        />
      </Field>
      <div className="flex flex-wrap gap-2">
        <Button size="sm" busy={busy} onClick={() => decide('approved')}>
          Approve
        </Button>
        <Button
          size="sm"
          variant="outline"
          disabled={busy || lacksReason}
          onClick={() => decide('changes_requested')}
        >
          Ask for changes
        </Button>
        <Button
          size="sm"
          variant="outline"
          disabled={busy || lacksReason}
          onClick={() => decide('rejected')}
        >
          Reject
        </Button>
      </div>
    </div>
  )
}
