/*
 * Shows one redline with its type, side, severity and status, the old text struck out above the
 * new, and who settled it when. While it is pending and the user may edit, it offers to accept,
 * reject or remove it. Answers go through `updateRedlineStatus`, removal straight to `redlines`;
 * the card keeps no state of its own and draws what its props say.
 */
import { Check, Trash2, X } from 'lucide-react'
import { usePeople } from '#core/talk/usePeople.ts'
import { Badge, StatusBadge } from '#core/ui/Badge.tsx'
import { Card } from '#core/ui/Card.tsx'
import { CommandButton } from '#core/ui/CommandControls.tsx'
import { useNotation } from '#core/ui/notation.ts'
import { kindOf } from '#lib/contracts/contracts.ts'
import { changeTypes, type Redline, redlines } from './negotiation.ts'
import { RedlineSeverityBadge } from './RedlineSeverityBadge.tsx'
import { updateRedlineStatus } from './resolveRedline.ts'

/**
 * Keyed by the stored status; a new status needs its label and tone here.
 */
const looks = {
  pending: { label: 'Pending', tone: 'warning' },
  accepted: { label: 'Accepted', tone: 'success' },
  rejected: { label: 'Rejected', tone: 'destructive' },
} as const

/** One change that a side asks for, with the answer to it. */
export function RedlineCard({ redline, canEdit }: { redline: Redline; canEdit: boolean }) {
  const { id, change_type, party_side, severity, original_text, proposed_text, comment } = redline
  // A status without an entry is drawn as pending. The buttons below test the stored value
  // instead, so such a redline looks pending but can't be answered.
  const look = kindOf(looks, redline.status) ?? looks.pending
  // Gives back a function that finds a person by id; it is called further down, once `resolved_at`
  // is set.
  const person = usePeople([redline.resolved_by])
  const { date } = useNotation()
  // Any side other than `theirs` reads as ours, and an unknown change type is shown by its raw
  // value. A pure addition has no struck-out part, a pure deletion no new one.
  return (
    <Card className="flex flex-col gap-3">
      <header className="flex flex-wrap items-center gap-1.5">
        <Badge tone="outline">{kindOf(changeTypes, change_type)?.label ?? change_type}</Badge>
        <Badge tone={party_side === 'theirs' ? 'primary' : 'neutral'}>
          {party_side === 'theirs' ? 'Their side' : 'Our side'}
        </Badge>
        <RedlineSeverityBadge severity={severity} />
        <StatusBadge tone={look.tone} className="ml-auto">
          {look.label}
        </StatusBadge>
      </header>
      {(original_text || proposed_text) && (
        <div className="wrap-anywhere flex flex-col gap-1 whitespace-pre-wrap">
          {original_text && (
            <del className="rounded-sm bg-destructive-tint px-2 py-1 decoration-destructive/60">
              {original_text}
            </del>
          )}
          {proposed_text && (
            <ins className="rounded-sm bg-success-tint px-2 py-1 no-underline">{proposed_text}</ins>
          )}
        </div>
      )}
      {comment && <p className="wrap-anywhere whitespace-pre-wrap">{comment}</p>}
      {redline.resolved_at && (
        <p className="text-muted-foreground text-xs">
          {person(redline.resolved_by).name}, {date(redline.resolved_at)}
        </p>
      )}
      {canEdit && redline.status === 'pending' && (
        <footer className="flex flex-wrap items-center gap-2">
          <CommandButton
            size="sm"
            command={{
              id: `redline.accept.${id}`,
              label: 'Accept',
              icon: Check,
              // Passes the whole redline, not just its id. The command ids contain the redline's
              // id, so those of several cards on a page stay distinct.
              run: () => updateRedlineStatus(redline, 'accepted'),
            }}
          />
          <CommandButton
            size="sm"
            command={{
              id: `redline.reject.${id}`,
              label: 'Reject',
              icon: X,
              run: () => updateRedlineStatus(redline, 'rejected'),
            }}
          />
          <CommandButton
            size="icon-sm"
            className="ml-auto"
            command={{
              id: `redline.remove.${id}`,
              label: 'Remove',
              icon: Trash2,
              // Offered in the same footer as the answers, so a redline that was accepted or
              // rejected can't be removed from its card.
              run: () => redlines.remove(id),
            }}
          />
        </footer>
      )}
    </Card>
  )
}
