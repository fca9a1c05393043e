/*
 * Lets the reader approve a contract, ask for changes, reject it or pass the decision on. Each of
 * the three decisions runs through decide, which sends the comment and the revision noted when the
 * form was mounted. Passing on is left to the parent, which gets the approval back.
 */
import { useState } from 'react'
import { useFrame } from '#core/frame/useFrame.ts'
import { Button } from '#core/ui/Button.tsx'
import { Card } from '#core/ui/Card.tsx'
import { Field } from '#core/ui/Field.tsx'
import { Textarea } from '#core/ui/Input.tsx'
import { useNotation } from '#core/ui/notation.ts'
import { useBusy } from '#core/ui/useBusy.ts'
import { formatContractValue } from '../parts/looks.tsx'
import type { Contract } from '../records/contracts.ts'
import { type ApprovalDecision, type ContractApproval, decideApproval } from './approvals.ts'

interface DecisionFormProps {
  approval: ContractApproval
  contract: Contract
  onDelegate: (approval: ContractApproval) => void
}

/** The reader's own turn. It counts for the contract as it stood when this came on screen. */
export function DecisionForm({ approval, contract, onDelegate }: DecisionFormProps) {
  const { open } = useFrame()
  const { day } = useNotation()
  // Later values of contract.revision are ignored on purpose. If the form opens at revision 3 and
  // the contract moves to 4, the decision still names 3, so it can't be taken for an approval of
  // text that the reader hasn't seen. Using the current revision would lose that.
  const [seen] = useState(contract.revision)
  const [comments, setComments] = useState('')
  const [busy, run] = useBusy()
  // The catch keeps a failed call from surfacing as an unhandled rejection. The comment isn't
  // cleared, so it is still there for another try.
  const decide = (status: ApprovalDecision) =>
    run(() => decideApproval({ id: approval.id, status, comments, revision: seen }).catch(() => {}))
  // Asking for changes and rejecting need a comment, and blanks don't count as one. Approving
  // works without.
  const needsReason = comments.trim() === ''
  const { value, currency, effective_date, expiration_date, counterparty } = contract
  // A value of 0 is still shown, as only null is left out. Missing parts are filtered away, and if
  // none remain, the card asks the reader to look at the text instead.
  const facts = [
    counterparty,
    value !== null && formatContractValue(value, currency),
    effective_date && `from ${day(effective_date)}`,
    expiration_date && `until ${day(expiration_date)}`,
  ].filter(Boolean)

  return (
    <Card className="flex flex-col gap-3 border-primary/40">
      <div className="flex flex-wrap items-center gap-2">
        <div className="min-w-0 flex-1 basis-60">
          <h3 className="font-semibold text-base">Your approval is asked for</h3>
          <p className="text-muted-foreground">{facts.join(' · ') || 'Read its text first.'}</p>
        </div>
        <Button variant="outline" size="sm" onClick={() => open(`contracts/${contract.id}/text`)}>
          Read the text
        </Button>
      </div>
      <Field
        label="Comment"
        help="To ask for changes or reject it, say what has to be different."
        optional
      >
        <Textarea
          rows={2}
          maxLength={10000}
          value={comments}
          onChange={({ target }) => setComments(target.value)}
        />
      </Field>
      <div className="flex flex-wrap gap-2">
        <Button busy={busy} onClick={() => decide('approved')}>
          Approve
        </Button>
        <Button
          variant="outline"
          disabled={busy || needsReason}
          onClick={() => decide('changes_requested')}
        >
          Ask for changes
        </Button>
        <Button variant="outline" disabled={busy || needsReason} onClick={() => decide('rejected')}>
          Reject
        </Button>
        <Button
          variant="ghost"
          disabled={busy}
          className="ml-auto"
          onClick={() => onDelegate(approval)}
        >
          Pass on…
        </Button>
      </div>
    </Card>
  )
}
