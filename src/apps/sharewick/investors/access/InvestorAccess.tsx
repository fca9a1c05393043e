import { Copy, UserRoundPlus } from 'lucide-react'
import { type ReactNode, useState } from 'react'
import { Avatar } from '#core/ui/Avatar.tsx'
import { Badge } from '#core/ui/Badge.tsx'
import { Button } from '#core/ui/Button.tsx'
import { Card } from '#core/ui/Card.tsx'
import { confirm } from '#core/ui/confirm.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { Notice } from '#core/ui/Notice.tsx'
import { Section } from '#core/ui/Page.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { toast } from '#core/ui/toast.tsx'
import { useWorkspace } from '#core/workspaces/WorkspaceProvider.tsx'
import { reaches } from '#core/workspaces/workspaces.ts'
import { useEquity } from '../../frame/EquityProvider.tsx'
import { useInvestorPortalSettings } from '../../records/investorPortal.ts'
import { AllowedDomains } from './AllowedDomains.tsx'
import { InviteInvestorForm } from './InviteInvestorForm.tsx'
import {
  type InvitedInvestor,
  inviteInvestor,
  permissionLabels,
  removeInvestor,
} from './investorInvitations.ts'
import { PendingInvitationRow, type RevokeRequest } from './PendingInvitationRow.tsx'
import { useInvestorAccess } from './useInvestorAccess.ts'

export default function InvestorAccess() {
  const { companyId, company } = useEquity()
  const { currentWorkspace } = useWorkspace()
  const isAdmin = reaches(currentWorkspace?.role, 'admin')
  const access = useInvestorAccess(companyId)
  const { portal } = useInvestorPortalSettings(companyId)
  const [unsent, setUnsent] = useState<{ email: string; link: string }>()

  const invite = async (investor: InvitedInvestor) => {
    const { sent, link } = await inviteInvestor(companyId, investor)
    setUnsent(sent ? undefined : { email: investor.email, link })
    if (sent) toast.success(`Invitation sent to ${investor.email}`)
  }
  const inviteToCapTable = (email: string, shareholderId: string | null = null) =>
    invite({ email, shareholderId, permission: 'cap_table', portalId: portal?.id ?? null })

  const revoke = async ({ kind, id, label }: RevokeRequest) => {
    const isInvite = kind === 'invite'
    const agreed = await confirm({
      title: isInvite ? `Revoke the invitation for ${label}?` : `Take back ${label}'s access?`,
      description: isInvite
        ? 'The link in the mail stops working.'
        : `${company.name} closes to them at once.`,
      confirmLabel: isInvite ? 'Revoke invite' : 'Take back access',
      destructive: true,
    })
    if (!agreed) return
    await removeInvestor(id, isInvite ? 'Invitation revoked' : 'Access taken back')
    if (unsent?.email === label) setUnsent(undefined)
  }

  return (
    <div className="grid max-w-6xl grid-cols-[minmax(0,1fr)_19rem] items-start gap-8">
      <div className="flex flex-col gap-6">
        {isAdmin ? (
          <InviteInvestorForm onInvite={inviteToCapTable} />
        ) : (
          <Notice>Workspace admins decide which investors may look in.</Notice>
        )}
        {unsent && (
          <Notice
            title={`Hand the link to ${unsent.email} yourself`}
            actions={
              <Button
                variant="outline"
                size="sm"
                onClick={async () => {
                  await navigator.clipboard.writeText(unsent.link)
                  toast.success('Link copied')
                }}
              >
                <Copy aria-hidden /> Copy link
              </Button>
            }
          >
            No mail server is set up. The link works for this address only.
          </Notice>
        )}
        <QueryView
          query={access}
          failure="The investors could not be loaded."
          isEmpty={(lists) => Object.values(lists).every((list) => list.length === 0)}
          empty={
            <EmptyState
              icon={UserRoundPlus}
              title="No investors yet"
              description="Investors with an e-mail address on the cap table are proposed here."
            />
          }
        >
          {({ pending, admitted, candidates }) => (
            <>
              <People title="May look in" people={admitted}>
                {({ invitation, member }) => (
                  <li key={invitation.id} className="flex items-center gap-3 px-4 py-2.5">
                    <Avatar name={member.displayName ?? invitation.email} src={member.avatarUrl} />
                    <Person name={member.displayName} email={invitation.email} />
                    <Badge tone="outline">{permissionLabels[invitation.permission]}</Badge>
                    {isAdmin && (
                      <Button
                        variant="ghost"
                        size="sm"
                        onClick={() =>
                          revoke({ kind: 'access', id: invitation.id, label: invitation.email })
                        }
                      >
                        Take back
                      </Button>
                    )}
                  </li>
                )}
              </People>
              <People title="Invited" people={pending}>
                {(invitation) => (
                  <PendingInvitationRow
                    key={invitation.id}
                    invitation={invitation}
                    portal={portal}
                    {...(isAdmin && { onInvite: invite, onRevoke: revoke })}
                  />
                )}
              </People>
              <People title="On the cap table, not invited" people={candidates}>
                {({ email, name, source, shareholderId }) => (
                  <li key={email} className="flex items-center gap-3 px-4 py-2.5">
                    <Avatar name={name} />
                    <Person name={name} email={email} />
                    {source === 'safe' && <Badge tone="outline">SAFE</Badge>}
                    {isAdmin && (
                      <Button
                        variant="outline"
                        size="sm"
                        aria-label={`Invite ${name}`}
                        onClick={() => inviteToCapTable(email, shareholderId)}
                      >
                        Invite
                      </Button>
                    )}
                  </li>
                )}
              </People>
            </>
          )}
        </QueryView>
      </div>
      <AllowedDomains companyId={companyId} isAdmin={isAdmin} />
    </div>
  )
}

interface PeopleProps<Item> {
  title: string
  people: readonly Item[]
  children: (person: Item) => ReactNode
}

function People<Item>({ title, people, children }: PeopleProps<Item>) {
  if (people.length === 0) return null
  return (
    <Section
      title={
        <>
          {title} <span className="ml-1 font-normal text-muted-foreground">{people.length}</span>
        </>
      }
    >
      <Card className="p-0">
        <ul className="divide-y">{people.map(children)}</ul>
      </Card>
    </Section>
  )
}

function Person({ name, email }: { name?: string; email: string }) {
  return (
    <div className="min-w-0 flex-1">
      <p className="truncate font-medium">{name || email}</p>
      {name && <p className="truncate text-muted-foreground text-xs">{email}</p>}
    </div>
  )
}
