/*
 * Shows a request for approval of a campaign and lets people open it, withdraw it or decide on it.
 * The card works out from the request's status, its requester and its reviewer which buttons the
 * current user gets. Deciding happens in a dialog that exists just while it is open, so each
 * opening starts from the checklist and text version known at that time. The decision goes out
 * together with the ticked checks, the comment and that version.
 */
import { useState } from 'react'
import { useAuth } from '#core/session/AuthProvider.tsx'
import { Badge } from '#core/ui/Badge.tsx'
import { Button } from '#core/ui/Button.tsx'
import { Card } from '#core/ui/Card.tsx'
import { Checkbox } from '#core/ui/Checkbox.tsx'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { Textarea } from '#core/ui/Input.tsx'
import { SegmentedControl } from '#core/ui/SegmentedControl.tsx'
import { readBoolean, readList, readObject, readText } from '#lib/read.ts'
import { relativeTime } from '../parts/relativeTime.ts'
import { useMarketing } from '../parts/useMarketing.ts'
import { decide, withdraw } from '../records/approvals.ts'
import type { Approval } from '../records/campaigns.ts'
import { approvalPriorities, approvalStatuses } from './approvalLooks.ts'

/**
 * The checklist is stored as loose JSON, so each item is read with fallbacks: a missing label
 * becomes empty text and a missing tick counts as not done.
 */
const readChecks = (checklist: unknown) =>
  readList(checklist).map((item) => ({
    label: readText(readObject(item).label, ''),
    checked: readBoolean(readObject(item).checked, false),
  }))

interface ApprovalCardProps {
  approval: Approval
  /** How new the text is that stands beside it. */
  seen?: string
  /**
   * Without it the card has no Open button.
   */
  onOpen?: () => void
}

/** A request for a review: who asked, how far it is, and the way to decide. */
export function ApprovalCard({ approval, seen, onOpen }: ApprovalCardProps) {
  const { user } = useAuth()
  const { canEdit, canManage } = useMarketing()
  const [isReviewing, setReviewing] = useState(false)
  const { id, status, priority, requester_id, reviewer_comment } = approval
  // A status or priority that the tables don't know is shown as pending or normal.
  const look = approvalStatuses[status] ?? approvalStatuses.pending!
  const urgency = approvalPriorities[priority] ?? approvalPriorities.normal!
  const checks = readChecks(approval.checklist)
  const done = checks.filter(({ checked }) => checked).length
  // Any other status counts as decided, which turns "Review" into "Decide again" and takes the
  // withdraw button away.
  const isOpen = status === 'pending' || status === 'in_review'
  const isOwn = requester_id === user?.id
  // A request without a named reviewer is open to everyone but the one who made it; with a name,
  // just that person is asked. The review button also needs the right to edit.
  const isAsked = !isOwn && [null, user?.id].includes(approval.reviewer_id)
  // Withdrawing one's own request takes the right to edit, withdrawing someone else's the right to
  // manage, and the label changes with it.
  return (
    <Card className="flex flex-col gap-2">
      <div className="flex flex-wrap items-center gap-2">
        <span className="min-w-0 truncate font-medium">{approval.campaign_name}</span>
        <Badge tone={look.tone}>{look.label}</Badge>
        <Badge tone={urgency.tone}>{urgency.label}</Badge>
        <span className="ml-auto flex gap-1">
          {onOpen && (
            <Button variant="ghost" size="sm" onClick={onOpen}>
              Open
            </Button>
          )}
          {isOpen && (isOwn ? canEdit : canManage) && (
            <Button variant="ghost" size="sm" onClick={() => withdraw(id)}>
              {isOwn ? 'Take back' : 'Do without'}
            </Button>
          )}
          {canEdit && isAsked && (
            <Button variant="outline" size="sm" onClick={() => setReviewing(true)}>
              {isOpen ? 'Review' : 'Decide again'}
            </Button>
          )}
        </span>
      </div>
      <p className="text-muted-foreground text-xs">
        By {approval.requested_by || 'someone'} · {relativeTime(approval.requested_at)}
        {checks.length > 0 && (
          <span className={done === checks.length ? 'text-success' : undefined}>
            {` · ${done}/${checks.length} checks`}
          </span>
        )}
      </p>
      {approval.submission_notes && <p>{approval.submission_notes}</p>}
      {reviewer_comment && (
        <p className="border-l-2 pl-3 text-muted-foreground">{reviewer_comment}</p>
      )}
      {isReviewing && (
        <ReviewDialog id={id} checks={checks} seen={seen} onClose={() => setReviewing(false)} />
      )}
    </Card>
  )
}

/**
 * The state of the checks and the version of the text as the card knew them when the dialog
 * opened.
 */
interface ReviewDialogProps {
  id: string
  checks: { label: string; checked: boolean }[]
  seen: string | undefined
  onClose: () => void
}

function ReviewDialog({ id, checks: known, seen, onClose }: ReviewDialogProps) {
  // What changes behind the dialog was not read.
  const [read] = useState(seen)
  // Approval is chosen at the start, and for it the comment is marked as optional.
  const [status, setStatus] = useState('approved')
  const [comment, setComment] = useState('')
  // A working copy: ticks stay in the dialog until it is submitted, and closing it drops them.
  const [checks, setChecks] = useState(known)
  // Changing a tick replaces the item at its position with a copy, so the list from the card isn't
  // altered. On submit the whole list is sent, not just what changed, and void keeps the result of
  // decide from reaching the form dialog.
  return (
    <FormDialog
      title="Review"
      size="sm"
      submitLabel="Submit review"
      onSubmit={async () => void (await decide(id, status, comment, checks, read))}
      onClose={onClose}
    >
      {checks.map(({ label, checked }, place) => (
        <Checkbox
          key={label}
          label={label}
          checked={checked}
          onCheckedChange={(next) =>
            setChecks(checks.map((each, i) => (i === place ? { ...each, checked: next } : each)))
          }
        />
      ))}
      <SegmentedControl
        label="Decision"
        value={status}
        onValueChange={setStatus}
        options={[
          { value: 'approved', label: 'Approve' },
          { value: 'changes_requested', label: 'Request Changes' },
        ]}
      />
      <Field label="Comment" optional={status === 'approved'}>
        <Textarea value={comment} onChange={({ target }) => setComment(target.value)} />
      </Field>
    </FormDialog>
  )
}
