import { Mail, X } from 'lucide-react'
import { Badge } from '#core/ui/Badge.tsx'
import { Button } from '#core/ui/Button.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { timeAgo } from '#lib/relativeTime.ts'
import {
  type InvestorInvitation,
  type InvitedInvestor,
  permissionLabels,
} from '../../records/investorInvitations.ts'
import type { InvestorPortalSettings } from '../../records/investorPortal.ts'

export interface RevokeRequest {
  kind: 'invite' | 'access'
  id: string
  label: string
}

interface PendingInvitationRowProps {
  invitation: InvestorInvitation
  portal?: InvestorPortalSettings
  /** Without these two the invitation is only shown. */
  onInvite?: (investor: InvitedInvestor) => unknown
  onRevoke?: (request: RevokeRequest) => unknown
}

export function PendingInvitationRow({
  invitation: { id, email, sent_at, expires_at, permission, shareholder_id },
  portal,
  onInvite,
  onRevoke,
}: PendingInvitationRowProps) {
  const now = new Date()
  const isExpired = new Date(expires_at) < now
  return (
    <li className="group flex items-center gap-3 px-4 py-2.5">
      <Mail aria-hidden className="size-4 shrink-0 text-muted-foreground" />
      <div className="min-w-0 flex-1">
        <p className="truncate font-medium" title={email}>
          {email}
        </p>
        <p className={isExpired ? 'text-warning text-xs' : 'text-muted-foreground text-xs'}>
          {isExpired ? 'Expired' : `Sent ${sent_at ? timeAgo(sent_at, now) : 'recently'}`}
        </p>
      </div>
      {onRevoke && (
        <IconButton
          icon={X}
          size="icon-sm"
          label="Revoke invite"
          className="not-group-hover:out-of-sight"
          onClick={() => onRevoke({ kind: 'invite', id, label: email })}
        />
      )}
      <Badge tone="outline">{permissionLabels[permission] ?? permission}</Badge>
      {onInvite && (
        <Button
          variant="outline"
          size="sm"
          onClick={() =>
            onInvite({
              email,
              shareholderId: shareholder_id,
              permission: permission as InvitedInvestor['permission'],
              portalId: portal?.id ?? null,
            })
          }
        >
          Resend
        </Button>
      )}
    </li>
  )
}
