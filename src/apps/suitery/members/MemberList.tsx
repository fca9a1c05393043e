import { Download, LogOut, MailPlus, RotateCw, Shield, Trash, UserPlus, Users } from 'lucide-react'
import { useDeferredValue, useState } from 'react'
import { Avatar } from '#core/ui/Avatar.tsx'
import { Badge } from '#core/ui/Badge.tsx'
import { Bar } from '#core/ui/Bar.tsx'
import { Button } from '#core/ui/Button.tsx'
import { Card } from '#core/ui/Card.tsx'
import type { Command } from '#core/ui/commands.ts'
import { confirm } from '#core/ui/confirm.tsx'
import { type Column, DataTable } from '#core/ui/DataTable.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { DropdownMenu, MenuItem } from '#core/ui/Menu.tsx'
import { Section, Toolbar } from '#core/ui/Page.tsx'
import { SearchField } from '#core/ui/SearchField.tsx'
import { Select } from '#core/ui/Select.tsx'
import { Tooltip } from '#core/ui/Tooltip.tsx'
import { toast } from '#core/ui/toast.tsx'
import { clamp } from '#lib/number.ts'
import { type OrgRole, orgRoles, roleLabels } from '#lib/organizations/roles.ts'
import { matchesSearch, plural } from '#lib/text.ts'
import {
  changeRoles,
  type OrgInvitation,
  type OrgMember,
  removeMembers,
  resendInvitation,
  useInvitations,
  useOrganization,
  withdrawInvitation,
} from '../records/organization.ts'
import { exportMembers } from './exportMembers.ts'
import { InviteMemberDialog } from './InviteMemberDialog.tsx'
import { MemberTeams } from './MemberTeams.tsx'

const tones = { org_admin: 'warning', team_lead: 'primary', member: 'neutral' } as const

/** Who belongs to the organisation, with which role and in which teams. */
export default function MemberList() {
  const state = useOrganization()
  const { organization, members, teams, teamAssignments, isOrgAdmin, userId, isReadingMembers } =
    state
  const [search, setSearch] = useState('')
  const [role, setRole] = useState<OrgRole | 'all'>('all')
  const [isInviting, setInviting] = useState(false)
  const word = useDeferredValue(search)
  if (!organization) return null

  const filtered = members.filter(
    (member) =>
      (role === 'all' || member.role === role) &&
      matchesSearch(word, [member.profile.name, roleLabels[member.role]]),
  )
  const isFiltering = word !== '' || role !== 'all'

  const remove = async (people: OrgMember[]) => {
    const ids = people.map(({ user_id }) => user_id)
    const isLeaving = ids.length === 1 && ids[0] === userId
    const agreed = await confirm(
      isLeaving
        ? { title: `Leave ${organization.name}?`, confirmLabel: 'Leave', destructive: true }
        : {
            title: 'Remove Members',
            description: `Are you sure you want to remove ${ids.length} ${ids.length > 1 ? 'members' : 'member'} from the organization? This action cannot be undone.`,
            confirmLabel: 'Remove Members',
            destructive: true,
          },
    )
    if (agreed)
      await removeMembers(organization.id, ids, isLeaving ? 'You left the organization' : undefined)
  }
  const roleCommands = (people: OrgMember[], id: string): Command[] =>
    orgRoles.map((next) => ({
      id: `member.role.${next}.${id}`,
      label: `Set as ${roleLabels[next]}`,
      icon: Shield,
      run: () =>
        changeRoles(
          organization.id,
          people.map(({ user_id }) => user_id),
          next,
        ),
    }))

  const columns: Column<OrgMember>[] = [
    {
      id: 'name',
      header: 'Name',
      minWidth: 200,
      sort: ({ profile }) => profile.name,
      cell: ({ profile, user_id }) => (
        <span className="flex items-center gap-2">
          <Avatar name={profile.name} src={profile.avatarUrl} className="size-6" />
          <span className="truncate">{profile.name}</span>
          {user_id === userId && <Badge tone="outline">You</Badge>}
        </span>
      ),
    },
    {
      id: 'role',
      header: 'Role',
      width: 130,
      sort: ({ role: own }) => orgRoles.indexOf(own),
      cell: ({ role: own }) => <Badge tone={tones[own]}>{roleLabels[own] ?? own}</Badge>,
    },
    {
      id: 'teams',
      header: 'Teams',
      width: 130,
      cell: ({ user_id }) => (
        <MemberTeams teamIds={teamAssignments.get(user_id) ?? []} teams={teams} />
      ),
    },
    {
      id: 'joined',
      header: 'Joined',
      width: 120,
      sort: ({ created_at }) => created_at,
      cell: ({ created_at }) => new Date(created_at).toLocaleDateString(),
    },
  ]

  return (
    <>
      <Toolbar>
        <SearchField label="Search members..." value={search} onValueChange={setSearch} />
        <Select
          aria-label="Role"
          className="w-36"
          value={role}
          onValueChange={setRole}
          options={[
            { value: 'all', label: 'All Roles' },
            ...orgRoles.map((value) => ({ value, label: roleLabels[value] })),
          ]}
        />
        <span className="text-muted-foreground">
          {isFiltering
            ? `Showing ${filtered.length} of ${members.length} members`
            : plural(members.length, 'member')}
        </span>
        {isOrgAdmin && (
          <div className="ml-auto flex gap-2">
            <DropdownMenu
              align="end"
              trigger={
                <Button variant="outline" disabled={members.length === 0}>
                  <Download aria-hidden /> Export
                </Button>
              }
            >
              {(['CSV', 'JSON'] as const).map((kind) => (
                <MenuItem
                  key={kind}
                  onClick={() =>
                    exportMembers(kind, filtered, teams, teamAssignments, organization.name)
                  }
                >
                  Export as {kind}
                </MenuItem>
              ))}
            </DropdownMenu>
            <Button onClick={() => setInviting(true)}>
              <UserPlus aria-hidden /> Invite
            </Button>
          </div>
        )}
      </Toolbar>
      <DataTable
        label="Members"
        columns={columns}
        rows={isReadingMembers ? undefined : filtered}
        fill
        rowId={({ id }) => id}
        defaultSort={{ column: 'name', direction: 'asc' }}
        rowCommands={(member) => [
          ...(isOrgAdmin
            ? roleCommands([member], member.id).filter((_, i) => orgRoles[i] !== member.role)
            : []),
          ...(isOrgAdmin || member.user_id === userId
            ? [
                {
                  id: `member.remove.${member.id}`,
                  label: member.user_id === userId ? 'Leave the organization' : 'Remove',
                  icon: member.user_id === userId ? LogOut : Trash,
                  destructive: true,
                  run: () => remove([member]),
                },
              ]
            : []),
        ]}
        selectionCommands={
          isOrgAdmin
            ? (people) => [
                ...roleCommands(people, 'selected'),
                {
                  id: 'members.remove',
                  label: 'Remove',
                  icon: Trash,
                  destructive: true,
                  run: () => remove(people),
                },
              ]
            : undefined
        }
        empty={<EmptyState icon={Users} title="No members found" />}
      />
      {isOrgAdmin && <Invitations organizationId={organization.id} />}
      {isInviting && (
        <InviteMemberDialog organizationId={organization.id} onClose={() => setInviting(false)} />
      )}
    </>
  )
}

function Invitations({ organizationId }: { organizationId: string }) {
  const { data = [] } = useInvitations(organizationId, true)
  if (data.length === 0) return null
  const resend = async ({ id, email }: OrgInvitation) => {
    const { sent, link } = await resendInvitation(id)
    if (sent) return void toast.success(`Invitation sent to ${email}`)
    if (link) await navigator.clipboard.writeText(link)
    toast.info('No mail was sent. The link is copied: hand it over yourself.')
  }
  return (
    <Section title="Open invitations">
      <Card className="divide-y p-0">
        {data.map((invitation) => (
          <div key={invitation.id} className="flex flex-wrap items-center gap-3 px-4 py-2">
            <MailPlus aria-hidden className="size-4 text-muted-foreground" />
            <span className="min-w-40 flex-1 truncate">{invitation.email}</span>
            <Badge>{roleLabels[invitation.role] ?? invitation.role}</Badge>
            <InvitationExpiryMeter expiresAt={invitation.expires_at} />
            <IconButton
              icon={RotateCw}
              size="icon-sm"
              label={`Send the invitation of ${invitation.email} again`}
              onClick={() => resend(invitation)}
            />
            <IconButton
              icon={Trash}
              size="icon-sm"
              label={`Withdraw the invitation of ${invitation.email}`}
              onClick={() => withdrawInvitation(invitation.id)}
            />
          </div>
        ))}
      </Card>
    </Section>
  )
}

/** How far the seven days of an invitation have run. */
function InvitationExpiryMeter({ expiresAt }: { expiresAt: string }) {
  const hours = Math.trunc((Date.parse(expiresAt) - Date.now()) / 3_600_000)
  const isUrgent = hours < 24
  const left =
    Math.abs(hours) >= 24
      ? plural(Math.round(Math.abs(hours) / 24), 'day')
      : plural(Math.abs(hours), 'hour')
  return (
    <Tooltip
      content={`Expires ${new Date(expiresAt).toLocaleString('en-US', { dateStyle: 'long', timeStyle: 'short' })}`}
    >
      <span
        className={`flex w-28 items-center gap-2 text-xs ${isUrgent ? 'text-warning' : 'text-muted-foreground'}`}
      >
        <Bar
          fraction={clamp((168 - hours) / 168, 0, 1)}
          color={isUrgent ? 'var(--warning)' : 'var(--muted-foreground)'}
        />
        <span className="shrink-0">{left}</span>
      </span>
    </Tooltip>
  )
}
