/*
 * Shows one signer as a row of a list: status, name, role and a line of facts, with the actions
 * that the caller allows. The row holds no state and changes nothing itself; what shows depends on
 * the status and on which callbacks are given.
 */
import { Ellipsis, Eye, Pencil, PenLine, Trash2 } from 'lucide-react'
import { Badge } from '#core/ui/Badge.tsx'
import { Button } from '#core/ui/Button.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { DropdownMenu, MenuItem } from '#core/ui/Menu.tsx'
import { useNotation } from '#core/ui/notation.ts'
import { kindOf, partyRoles } from '#lib/contracts/contracts.ts'
import type { ContractParty } from '../records/parties.ts'
import { SignerStatusBadge, SignerStatusIcon } from './signerLooks.tsx'

interface SignerRowProps {
  signer: ContractParty
  /** Both only while somebody may say by hand what signing doesn't tell by itself. */
  onMarkViewed?: (id: string) => void
  onMarkSigned?: (id: string) => void
  /**
   * This one and `onRemove` share a menu. It shows when at least one of them is given, with an
   * entry for each that is.
   */
  onEdit?: () => void
  onRemove?: () => void
}

/** One party of a contract, and how far they are with signing. */
export function SignerRow({
  signer,
  onMarkViewed,
  onMarkSigned,
  onEdit,
  onRemove,
}: SignerRowProps) {
  const { shortMoment } = useNotation()
  const { id, name, company, email, role, signing_status: status, sequence } = signer
  // Only these three can still be moved on by hand. With another status, such as `signed`,
  // `declined` or `elsewhere`, neither button shows, even if the callbacks are given. A party that
  // is already `viewed` keeps only the button for signing.
  const isWaiting = ['pending', 'notified', 'viewed'].includes(status)
  // Empty entries are filtered out before joining, so no stray dots appear. Somebody without a
  // company, at step 2 and seen but not signed, reads "email • Step 2 • Viewed …". A signature
  // hides the moment of viewing, as only the later step matters.
  const facts = [
    company,
    email,
    `Step ${sequence}`,
    signer.signed_at
      ? `Signed ${shortMoment(signer.signed_at)}`
      : signer.viewed_at && `Viewed ${shortMoment(signer.viewed_at)}`,
  ]
  // A role that `partyRoles` doesn't know is shown by its raw value, so the badge is not left
  // blank.
  return (
    <li className="flex flex-wrap items-center gap-x-3 gap-y-2 px-3 py-2.5">
      <SignerStatusIcon status={status} />
      <div className="min-w-0 flex-1 basis-48">
        <p className="flex flex-wrap items-center gap-1.5">
          <span className="min-w-0 truncate font-medium">{name}</span>
          <SignerStatusBadge status={status} />
          <Badge tone="outline">{kindOf(partyRoles, role)?.label ?? role}</Badge>
        </p>
        <p className="wrap-anywhere text-muted-foreground text-xs">
          {facts.filter(Boolean).join(' • ')}
        </p>
      </div>
      {isWaiting && onMarkViewed && status !== 'viewed' && (
        <Button variant="outline" size="sm" onClick={() => onMarkViewed(id)}>
          <Eye aria-hidden /> Viewed
        </Button>
      )}
      {isWaiting && onMarkSigned && (
        <Button variant="outline" size="sm" onClick={() => onMarkSigned(id)}>
          <PenLine aria-hidden /> Sign
        </Button>
      )}
      {(onEdit || onRemove) && (
        <DropdownMenu
          align="end"
          trigger={<IconButton icon={Ellipsis} size="icon-sm" label={`Actions for ${name}`} />}
        >
          {onEdit && (
            <MenuItem icon={Pencil} onClick={onEdit}>
              Edit
            </MenuItem>
          )}
          {onRemove && (
            <MenuItem icon={Trash2} destructive onClick={onRemove}>
              Remove
            </MenuItem>
          )}
        </DropdownMenu>
      )}
    </li>
  )
}
