import { Link2, Send, UserPlus } from 'lucide-react'
import { type ReactNode, useState } from 'react'
import { copyLink } from '#core/outside/ShareLinkDialog.tsx'
import { Badge } from '#core/ui/Badge.tsx'
import { Button } from '#core/ui/Button.tsx'
import { Card } from '#core/ui/Card.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { isInvitePending, type PortalType, portalTypes } from '#lib/ledger/portalAccess.ts'
import { useMay } from '../access/CapabilityGate.tsx'
import { financeToast } from '../kit/financeToast.ts'
import { useConfirm } from '../kit/useConfirm.ts'
import { InviteDialog } from './InviteDialog.tsx'
import { momentText } from './moment.ts'
import {
  mailPortalLink,
  type PortalAccess,
  portalLink,
  revokeIdentity,
  revokeInvite,
} from './portalAccess.ts'
import { UnsentLinkDialog } from './UnsentLinkDialog.tsx'

interface PortalPeopleProps {
  companyId: string
  access: PortalAccess
}

const typeOf = (type: string) => portalTypes[type as PortalType] ?? type

/** Whom the company has invited, and who has access since. */
export function PortalPeople({ companyId, access }: PortalPeopleProps) {
  const canEdit = useMay('settings.edit')
  const confirm = useConfirm()
  const [isInviting, setIsInviting] = useState(false)
  const [unsent, setUnsent] = useState<string>()
  const pending = access.invites.filter((invite) => isInvitePending(invite, new Date()))
  const people = access.identities

  const revoke = async (kind: 'invite' | 'identity', id: string, email: string) => {
    const agreed = await confirm(
      kind === 'invite'
        ? {
            title: 'Revoke this invitation?',
            description: `The link that was sent to ${email} stops working.`,
            confirmLabel: 'Revoke invitation',
          }
        : {
            title: `Take access from ${email}?`,
            description: 'They are signed out at once, and their link stops working.',
            confirmLabel: 'Revoke access',
          },
    )
    if (agreed) await (kind === 'invite' ? revokeInvite(id) : revokeIdentity(id)).catch(() => {})
  }
  const linkButtons = (link: PortalAccess['links'][number] | undefined) =>
    link?.is_active &&
    canEdit && (
      <>
        <IconButton
          icon={Link2}
          size="icon-sm"
          label={`Copy the link of ${link.email}`}
          onClick={() => copyLink(portalLink(link.token))}
        />
        <IconButton
          icon={Send}
          size="icon-sm"
          label={`Send the link to ${link.email} again`}
          onClick={async () => {
            try {
              const { sent } = await mailPortalLink(link.id)
              if (sent) financeToast.success(`Link sent to ${link.email}`)
              else financeToast.warn('No mail server is set up. Copy the link instead.')
            } catch (cause) {
              financeToast.error(cause)
            }
          }}
        />
      </>
    )

  return (
    <div className="flex max-w-3xl flex-col gap-6">
      <div className="flex items-center gap-4">
        <p className="flex-1 text-muted-foreground">
          They open their link, type a code from their mailbox, and read their own papers.
        </p>
        {canEdit && (
          <Button onClick={() => setIsInviting(true)}>
            <UserPlus aria-hidden />
            Invite
          </Button>
        )}
      </div>
      <Group title="Pending invitations" empty="No pending invitations.">
        {pending.map((invite) => (
          <Person
            key={invite.id}
            type={invite.portal_type}
            name={invite.email}
            badge={invite.accountant_scope}
            detail={`Sent ${momentText(invite.created_at)} · expires ${momentText(invite.expires_at)}`}
          >
            {linkButtons(access.links.find(({ invite_id }) => invite_id === invite.id))}
            {canEdit && (
              <Button
                variant="ghost"
                size="sm"
                aria-label={`Revoke invitation for ${invite.email}`}
                onClick={() => revoke('invite', invite.id, invite.email)}
              >
                Revoke
              </Button>
            )}
          </Person>
        ))}
      </Group>
      <Group title="People with access" empty="Nobody has come by an invitation yet.">
        {people.map((person) => (
          <Person
            key={person.id}
            type={person.portal_type}
            name={person.display_name ?? person.email}
            badge={person.status === 'revoked' ? 'Revoked' : null}
            detail={`${person.display_name ? `${person.email} · ` : ''}last here ${momentText(person.last_login_at)}`}
          >
            {person.status !== 'revoked' && (
              <>
                {linkButtons(
                  access.links.find((link) => link.identity_id === person.id && link.is_active),
                )}
                {canEdit && (
                  <Button
                    variant="ghost"
                    size="sm"
                    aria-label={`Revoke access of ${person.email}`}
                    onClick={() => revoke('identity', person.id, person.email)}
                  >
                    Revoke
                  </Button>
                )}
              </>
            )}
          </Person>
        ))}
      </Group>
      {isInviting && (
        <InviteDialog
          companyId={companyId}
          onUnsent={setUnsent}
          onClose={() => setIsInviting(false)}
        />
      )}
      {unsent && <UnsentLinkDialog link={unsent} onClose={() => setUnsent(undefined)} />}
    </div>
  )
}

interface GroupProps {
  title: string
  empty: string
  children: ReactNode[]
}

const Group = ({ title, empty, children }: GroupProps) => (
  <section>
    <h3 className="mb-2 font-medium">{title}</h3>
    {children.length === 0 ? (
      <p className="text-muted-foreground">{empty}</p>
    ) : (
      <Card className="divide-y p-0">{children}</Card>
    )}
  </section>
)

interface PersonProps {
  type: string
  name: string
  badge: string | null
  detail: string
  children: ReactNode
}

const Person = ({ type, name, badge, detail, children }: PersonProps) => (
  <div className="flex min-h-14 items-center gap-3 px-4 py-2">
    <Badge tone="outline" className="w-20 justify-center">
      {typeOf(type)}
    </Badge>
    <div className="min-w-0 flex-1">
      <p className="flex items-center gap-2">
        <span className="truncate font-medium">{name}</span>
        {badge && <Badge>{badge}</Badge>}
      </p>
      <p className="truncate text-muted-foreground text-xs" title={detail}>
        {detail}
      </p>
    </div>
    {children}
  </div>
)
