/*
 * Shows the members with search, role filter and export, and lets admins invite people, change
 * roles and remove members. Search and role narrow one list, which feeds the table, the touch rows
 * and the export alike. Every change of role passes through giveRole and every removal through
 * remove, whether it starts from a picker, a swipe, a row command or a selection, so the questions
 * asked beforehand live in one place. Admins also see the open invitations below the list.
 */
import { Download, LogOut, SearchX, Shield, Trash, UserPlus } from 'lucide-react'
import { useDeferredValue, useState } from 'react'
import { Avatar } from '#core/ui/Avatar.tsx'
import { Badge } from '#core/ui/Badge.tsx'
import { Button } from '#core/ui/Button.tsx'
import { Card } from '#core/ui/Card.tsx'
import type { Command } from '#core/ui/commands.ts'
import { confirm } from '#core/ui/confirm.tsx'
import { type Column, DataTable } from '#core/ui/DataTable.tsx'
import { writeDate } from '#core/ui/dayText.ts'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { DropdownMenu, MenuItem } from '#core/ui/Menu.tsx'
import { Toolbar } from '#core/ui/Page.tsx'
import { SearchField } from '#core/ui/SearchField.tsx'
import { Select } from '#core/ui/Select.tsx'
import { useMediaQuery } from '#core/ui/useMediaQuery.ts'
import { type OrgRole, orgRoles, roleLabels } from '#lib/organizations/roles.ts'
import { matchesSearch, plural } from '#lib/text.ts'
import {
  changeRoles,
  type OrgMember,
  removeMembers,
  useOrganization,
} from '../records/organization.ts'
import { exportMembers } from './exportMembers.ts'
import { Invitations } from './Invitations.tsx'
import { InviteMemberDialog } from './InviteMemberDialog.tsx'
import { MemberRolePicker } from './MemberRolePicker.tsx'
import { MemberTeams } from './MemberTeams.tsx'
import { SwipeableMemberRow } from './SwipeableMemberRow.tsx'
import { TouchRows } from './TouchRows.tsx'

/** Who belongs to the organisation, with which role and in which teams. */
export default function MemberList() {
  const state = useOrganization()
  const { organization, members, teams, teamAssignments, isOrgAdmin, userId } = state
  const [search, setSearch] = useState('')
  const [role, setRole] = useState<OrgRole | 'all'>('all')
  const [isInviting, setInviting] = useState(false)
  // The field follows each keystroke through search, while the filter uses this later value, so
  // typing stays quick even when a long list has to be drawn again.
  const word = useDeferredValue(search)
  // Both conditions must hold: a narrow window with a mouse keeps the table, and so does a large
  // touch screen.
  const isTouched = useMediaQuery('(pointer: coarse) and (max-width: 768px)')
  // Placed after the last hook, so the order of hooks stays the same while the organisation is
  // absent. Everything below can rely on it being there.
  if (!organization) return null

  // A member must pass both the role and the search. The search looks at the name and at the label
  // of the role as shown, not at its key.
  const filtered = members.filter(
    (member) =>
      (role === 'all' || member.role === role) &&
      matchesSearch(word, [member.profile.name, roleLabels[member.role]]),
  )
  // Uses the deferred word, as the filter does, so the text "Showing 4 of 20 members" always
  // belongs to the rows on screen.
  const isFiltering = word !== '' || role !== 'all'

  // Serves one person or many, and also the reader who leaves. Nothing is changed unless the
  // question is confirmed.
  const remove = async (people: OrgMember[]) => {
    const ids = people.map(({ user_id }) => user_id)
    // Leaving means that the reader is the only one in the list. If they are selected along with
    // others, the question is the general one about removing members, with the count.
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
    // The message is passed only for leaving; in the other case undefined leaves the wording to
    // removeMembers.
    if (agreed)
      await removeMembers(organization.id, ids, isLeaving ? 'You left the organization' : undefined)
  }
  // Changes the role of one person at once, as that is easy to set back, but asks first when there
  // are several.
  const giveRole = async (people: OrgMember[], next: OrgRole) => {
    // The first operand settles it for a single person, so confirm isn't opened. For three people
    // the title counts them, and the description depends on whether the new role is org_admin.
    const agreed =
      people.length === 1 ||
      (await confirm({
        title: `Set ${people.length} members as ${roleLabels[next]}?`,
        description:
          next === 'org_admin'
            ? 'Each of them can then invite and remove people, and change everything here.'
            : 'Each of them then has this role, whatever they have now.',
        confirmLabel: `Set as ${roleLabels[next]}`,
      }))
    if (agreed) await changeRoles(organization.id, people, next)
  }
  // Makes one command per role, in the order of orgRoles; the row menu filters the result by index
  // and depends on that order. The id at the end keeps commands apart: a row passes its member id,
  // the selection passes "selected".
  const roleCommands = (people: OrgMember[], id: string): Command[] =>
    orgRoles.map((next) => ({
      id: `member.role.${next}.${id}`,
      label: `Set as ${roleLabels[next]}`,
      icon: Shield,
      run: () => giveRole(people, next),
    }))

  // Shared by the table and the touch rows. Those who aren't admins still see the role, but can't
  // change it.
  const rolePicker = (member: OrgMember) => (
    <MemberRolePicker
      currentRole={member.role}
      onRoleChange={(next) => giveRole([member], next)}
      disabled={!isOrgAdmin}
    />
  )
  // Used as a table cell and inside the touch card, so the mark on the reader's own row is the
  // same in both.
  const nameOf = ({ profile, user_id }: OrgMember) => (
    <span className="flex min-w-0 flex-1 items-center gap-2">
      <Avatar name={profile.name} src={profile.avatarUrl} className="size-6" />
      <span className="truncate">{profile.name}</span>
      {user_id === userId && <Badge tone="outline">You</Badge>}
    </span>
  )
  const columns: Column<OrgMember>[] = [
    {
      id: 'name',
      header: 'Name',
      minWidth: 200,
      // The cell is an element and can't be compared, so the column sorts by the plain name.
      sort: ({ profile }) => profile.name,
      cell: nameOf,
    },
    {
      id: 'role',
      header: 'Role',
      width: 130,
      // Sorts by the position in orgRoles, so roles follow their rank in that list and not the
      // alphabet.
      sort: ({ role: own }) => orgRoles.indexOf(own),
      cell: rolePicker,
    },
    {
      id: 'teams',
      header: 'Teams',
      width: 130,
      // A member without an entry in the assignments gets an empty list, so MemberTeams always
      // receives an array.
      cell: ({ user_id }) => (
        <MemberTeams teamIds={teamAssignments.get(user_id) ?? []} teams={teams} />
      ),
    },
    {
      id: 'joined',
      header: 'Joined',
      width: 120,
      // Sorts by the stored value, not by the written date, whose text needn't be in order of
      // time.
      sort: ({ created_at }) => created_at,
      cell: ({ created_at }) => writeDate(created_at),
    },
  ]

  // Touch rows are used only when something matches; with no match even a small touch screen gets
  // the table, which brings the empty state. Export takes the filtered rows, so a search or a role
  // also limits the file. Swiping is off for the reader's own row and for those who aren't admins.
  // In the row menu the role that the member already has is left out.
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
      {isTouched && filtered.length > 0 ? (
        <TouchRows label="Members" rows={filtered} rowId={({ id }) => id}>
          {(member) => (
            <SwipeableMemberRow
              currentRole={member.role}
              canModify={isOrgAdmin && member.user_id !== userId}
              onRoleChange={(next) => giveRole([member], next)}
              onRemove={() => remove([member])}
            >
              <Card className="flex min-h-14 items-center gap-3 py-2">
                {nameOf(member)}
                <MemberTeams teamIds={teamAssignments.get(member.user_id) ?? []} teams={teams} />
                {rolePicker(member)}
              </Card>
            </SwipeableMemberRow>
          )}
        </TouchRows>
      ) : (
        <DataTable
          label="Members"
          columns={columns}
          rows={filtered}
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
                    // The command is offered to admins on each row and to others only on their
                    // own. On the reader's own row, remove finds a single id equal to theirs and
                    // asks about leaving, which matches the label.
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
                    // Passes the whole selection in one call, so there is one question and one
                    // request for all of them.
                    run: () => remove(people),
                  },
                ]
              : undefined
          }
          empty={<EmptyState icon={SearchX} title="No members found" />}
        />
      )}
      {isOrgAdmin && <Invitations organizationId={organization.id} />}
      {isInviting && (
        <InviteMemberDialog organizationId={organization.id} onClose={() => setInviting(false)} />
      )}
    </>
  )
}
