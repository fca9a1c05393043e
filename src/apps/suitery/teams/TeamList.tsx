/*
 * Lists the organization's teams with a search and two leaderboards, and opens one team in a
 * dialog. Which team is open is not local state: a card navigates to teams/ and its id, the frame
 * hands that back as detail, and the matching team is looked up from it. The edit form, by
 * contrast, is governed by local state, and both the toolbar and the team dialog open it. The
 * state from useOrganization is passed down whole, so the dialog and the member leaderboard work
 * from the same data as the list.
 */
import { Pencil, Plus, Trash, UserMinus, UserPlus, UsersRound } from 'lucide-react'
import { useEffect, useState } from 'react'
import { useFrame } from '#core/frame/useFrame.ts'
import { Avatar } from '#core/ui/Avatar.tsx'
import { Badge } from '#core/ui/Badge.tsx'
import { Button } from '#core/ui/Button.tsx'
import { Card } from '#core/ui/Card.tsx'
import { Combobox } from '#core/ui/Combobox.tsx'
import { confirm } from '#core/ui/confirm.tsx'
import { Dialog, DialogBody } from '#core/ui/Dialog.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { Toolbar } from '#core/ui/Page.tsx'
import { SearchField } from '#core/ui/SearchField.tsx'
import { matchesSearch, plural } from '#lib/text.ts'
import { MemberLeaderboard } from '../goals/MemberLeaderboard.tsx'
import { TeamLeaderboard } from '../goals/TeamLeaderboard.tsx'
import { useGoals } from '../records/goals.ts'
import {
  addTeamMember,
  type OrganizationState,
  type OrgTeam,
  removeTeamMember,
  teamRecords,
  useOrganization,
} from '../records/organization.ts'
import { noteTeam } from './recentTeams.ts'
import { TeamFormDialog } from './TeamFormDialog.tsx'

/** The organisation's teams, who is in them, and how far their goals are. */
export default function TeamList() {
  const state = useOrganization()
  const { organization, teams, teamMemberCounts, isOrgAdmin } = state
  const { goals } = useGoals(state)
  const { detail, open } = useFrame()
  const [search, setSearch] = useState('')
  // Has three meanings: undefined keeps the form closed, 'new' opens it blank, and a team opens it
  // for editing that team. The form unmounts between uses, which resets its fields.
  const [editing, setEditing] = useState<OrgTeam | 'new'>()
  // Looked up anew on each render, so the dialog shows the current record. An id that matches no
  // team, such as one just deleted, gives undefined and no dialog.
  const shown = teams.find(({ id }) => id === detail)
  // Runs when the id in the route changes, so a team reached by a link is noted just like one that
  // was clicked. It has to stay above the early return below, because hooks must run in the same
  // order on every render.
  useEffect(() => {
    if (detail) noteTeam(detail)
  }, [detail])
  if (!organization) return null
  // Narrows the cards only. The leaderboards get the full list of teams and do not follow the
  // search.
  const found = teams.filter(({ name, description }) => matchesSearch(search, [name, description]))

  // An empty result has two causes. With five teams and a search that fits none, it says that no
  // teams were found and offers no action; with no teams at all it explains what teams are, and
  // admins also get a button to create the first one.
  return (
    <>
      <Toolbar>
        <SearchField label="Search teams" value={search} onValueChange={setSearch} />
        {isOrgAdmin && (
          <Button className="ml-auto" onClick={() => setEditing('new')}>
            <Plus aria-hidden /> New team
          </Button>
        )}
      </Toolbar>
      {found.length === 0 ? (
        <EmptyState
          icon={UsersRound}
          title={teams.length ? 'No teams found' : 'No teams yet'}
          description={teams.length ? undefined : 'Teams have members and goals of their own.'}
          actionLabel={isOrgAdmin && !teams.length ? 'Create the first team' : undefined}
          onAction={() => setEditing('new')}
        />
      ) : (
        <div className="grid grid-cols-1 gap-3 sm:grid-cols-2">
          {found.map((team) => (
            <Card key={team.id} interactive className="p-0">
              <button
                type="button"
                onClick={() => open(`teams/${team.id}`)}
                className="flex w-full items-start gap-3 rounded-lg p-4 text-left"
              >
                <span className="flex size-10 shrink-0 items-center justify-center rounded-md border text-xl">
                  {team.icon || '👥'}
                </span>
                <span className="min-w-0 flex-1">
                  <span className="block truncate font-medium">{team.name}</span>
                  <span className="line-clamp-2 text-muted-foreground">{team.description}</span>
                </span>
                <Badge>{plural(teamMemberCounts[team.id] ?? 0, 'member')}</Badge>
              </button>
            </Card>
          ))}
        </div>
      )}
      <TeamLeaderboard teams={teams} goals={goals} />
      <MemberLeaderboard state={state} goals={goals} />
      {shown && (
        <TeamDialog
          state={state}
          team={shown}
          onEdit={() => setEditing(shown)}
          onClose={() => open('teams')}
        />
      )}
      {editing && (
        <TeamFormDialog
          organizationId={organization.id}
          opened={editing === 'new' ? undefined : editing}
          onClose={() => setEditing(undefined)}
        />
      )}
    </>
  )
}

interface TeamDialogProps {
  state: OrganizationState
  team: OrgTeam
  /**
   * The list opens the edit form beside this dialog without changing the route, so the team is
   * still open when the form closes.
   */
  onEdit: () => void
  onClose: () => void
}

/**
 * Derives everything it shows from state on each render and keeps no copy, so a member added or
 * removed appears as soon as state brings the new rows.
 */
function TeamDialog({ state, team, onEdit, onClose }: TeamDialogProps) {
  const { members, teamMembers, ledTeams, isOrgAdmin } = state
  const inTeam = teamMembers.filter(({ team_id }) => team_id === team.id)
  // Starts from the members, not the team rows, because the name and avatar are on the member. A
  // row whose user is not among the members therefore shows nobody, and two rows for the same user
  // still show one person.
  const people = members.filter(({ user_id }) => inTeam.some((row) => row.user_id === user_id))
  // Compares by object identity, which works because people is filtered from this same members
  // array. With eight members of whom three are in the team, the Combobox offers the other five.
  const others = members.filter((member) => !people.includes(member))
  // Gates adding, editing and taking people off. Delete is nested inside the same block and asks
  // for isOrgAdmin as well, so it needs both.
  const mayManage = ledTeams.includes(team.id)
  // Closes only after the removal has resolved. onClose navigates back to the plain list, so the
  // route no longer names the deleted team; if the removal rejects, the dialog stays open.
  const remove = async () => {
    const agreed = await confirm({
      title: `Delete ${team.name}?`,
      description: 'Its goals stay, without a team.',
      confirmLabel: 'Delete',
      destructive: true,
    })
    if (!agreed) return
    await teamRecords.remove(team.id)
    onClose()
  }
  return (
    <Dialog
      isAdaptive
      open
      onOpenChange={onClose}
      title={`${team.icon || '👥'} ${team.name}`}
      description={team.description}
    >
      <DialogBody className="gap-3 pb-5">
        {mayManage && (
          <div className="flex flex-wrap gap-2">
            <Combobox
              aria-label="Add a member"
              value={null}
              onValueChange={(userId) => void addTeamMember(team, userId)}
              emptyText={others.length ? 'Nobody found.' : 'Everyone is in this team.'}
              options={others.map(({ user_id, profile }) => ({
                value: user_id,
                text: profile.name,
              }))}
              trigger={
                <Button variant="outline" size="sm">
                  <UserPlus aria-hidden /> Add a member
                </Button>
              }
            />
            <Button variant="outline" size="sm" onClick={onEdit}>
              <Pencil aria-hidden /> Edit
            </Button>
            {isOrgAdmin && (
              <Button variant="destructive" size="sm" className="ml-auto" onClick={remove}>
                <Trash aria-hidden /> Delete
              </Button>
            )}
          </div>
        )}
        {people.length === 0 && (
          <p className="text-muted-foreground">Nobody is in this team yet.</p>
        )}
        <ul className="divide-y">
          {people.map(({ id, user_id, profile }) => (
            <li key={id} className="flex items-center gap-3 py-1.5">
              <Avatar name={profile.name} src={profile.avatarUrl} />
              <span className="flex-1 truncate">{profile.name}</span>
              {mayManage && (
                <IconButton
                  icon={UserMinus}
                  size="icon-sm"
                  label={`Take ${profile.name} off the team`}
                  onClick={() => removeTeamMember(team, user_id)}
                />
              )}
            </li>
          ))}
        </ul>
      </DialogBody>
    </Dialog>
  )
}
