import { UserRoundPlus } from 'lucide-react'
import { useState } from 'react'
import { Avatar } from '#core/ui/Avatar.tsx'
import { Badge } from '#core/ui/Badge.tsx'
import { Button } from '#core/ui/Button.tsx'
import { confirm } from '#core/ui/confirm.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { Notice } from '#core/ui/Notice.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { toast } from '#core/ui/toast.tsx'
import { UnsentInvitation } from '#core/workspaces/people/UnsentInvitation.tsx'
import { useWorkspace } from '#core/workspaces/WorkspaceProvider.tsx'
import { reaches } from '#core/workspaces/workspaces.ts'
import { useEquity } from '../../frame/EquityProvider.tsx'
import {
  type InvitedInvestor,
  inviteInvestor,
  permissionLabels,
  removeInvestor,
} from '../../records/investorInvitations.ts'
import { useInvestorPortalSettings } from '../../records/investorPortal.ts'
import { AllowedDomains } from './AllowedDomains.tsx'
import type { InviteCandidate } from './collectInvestorInviteCandidates.ts'
import { InviteInvestorForm } from './InviteInvestorForm.tsx'
import { PendingInvitationRow, type RevokeRequest } from './PendingInvitationRow.tsx'
import { People, Person } from './People.tsx'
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

  // The lists move when someone changes sides, and a second press would let the next person in.
  const inviteCandidate = async ({ name, email, shareholderId }: InviteCandidate) => {
    const agreed = await confirm({
      title: `Invite ${name}?`,
      description: `The cap table of ${company.name} opens to ${email}.`,
      confirmLabel: 'Invite',
    })
    if (agreed) await inviteToCapTable(email, shareholderId)
  }

  const revoke = async ({ kind, id, label }: RevokeRequest) => {
    const isInvite = kind === 'invite'
    const domain = label.slice(label.lastIndexOf('@') + 1)
    const mayReturn = portal?.allowed_domains.includes(domain)
    const agreed = await confirm({
      title: isInvite ? `Revoke the invitation for ${label}?` : `Remove the access of ${label}?`,
      description: mayReturn
        ? `Whoever has an address at ${domain} can join again as long as that domain is allowed.`
        : isInvite
          ? 'The link in the mail stops working.'
          : `${company.name} closes to them at once.`,
      confirmLabel: isInvite ? 'Revoke invite' : 'Remove access',
      destructive: true,
    })
    if (!agreed) return
    await removeInvestor(id, isInvite ? 'Invitation revoked' : 'Access removed')
    if (unsent?.email === label) setUnsent(undefined)
  }

  return (
    <div className="grid max-w-6xl grid-cols-[minmax(0,1fr)_19rem] items-start gap-8 max-lg:grid-cols-1">
      <div className="flex flex-col gap-6">
        {isAdmin ? (
          <InviteInvestorForm onInvite={inviteToCapTable} />
        ) : (
          <Notice>Workspace admins decide which investors may look in.</Notice>
        )}
        {unsent && <UnsentInvitation {...unsent} />}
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
                        Remove access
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
                {(candidate) => (
                  <li key={candidate.email} className="flex items-center gap-3 px-4 py-2.5">
                    <Avatar name={candidate.name} />
                    <Person name={candidate.name} email={candidate.email} />
                    {candidate.source === 'safe' && <Badge tone="outline">SAFE</Badge>}
                    {isAdmin && (
                      <Button
                        variant="outline"
                        size="sm"
                        aria-label={`Invite ${candidate.name}`}
                        onClick={() => inviteCandidate(candidate)}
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
