/*
 * Lists the members as cards with mail address, role and teams, and narrows them by one search
 * field. Members, teams and assignments come from the organisation, the addresses from the
 * colleagues; both are joined by user id on each render. Only the search text is kept as state.
 */
import { SearchX } from 'lucide-react'
import { useState } from 'react'
import { useColleagues } from '#core/talk/useColleagues.ts'
import { Avatar } from '#core/ui/Avatar.tsx'
import { Badge } from '#core/ui/Badge.tsx'
import { Card } from '#core/ui/Card.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { Toolbar } from '#core/ui/Page.tsx'
import { SearchField } from '#core/ui/SearchField.tsx'
import { roleLabels } from '#lib/organizations/roles.ts'
import { matchesSearch } from '#lib/text.ts'
import { useOrganization } from '../records/organization.ts'

/** Everyone in the organisation, how to reach them, and with whom they work. */
export default function Directory() {
  const { members, teams, teamAssignments } = useOrganization()
  const colleagues = useColleagues()
  const [search, setSearch] = useState('')
  // Built once per render, so finding an address is a single lookup and not a search through all
  // colleagues for each member.
  const emails = new Map(colleagues.map(({ userId, email }) => [userId, email]))
  // Address and teams are attached before the filter because the search covers them too: typing a
  // team's name finds the people in it. A member without an assignment gets an empty team list,
  // and one without a known colleague an empty address. The sort works in place, but on the array
  // that map and filter made, so the shared members list keeps its order.
  const people = members
    .map((member) => ({
      ...member,
      email: emails.get(member.user_id) ?? '',
      teams: teams.filter(({ id }) => teamAssignments.get(member.user_id)?.includes(id)),
    }))
    .filter(({ profile, email, teams: own }) =>
      matchesSearch(search, [profile.name, email, ...own.map(({ name }) => name)]),
    )
    .sort((a, b) => a.profile.name.localeCompare(b.profile.name))
  // Cards outside the viewport skip layout and paint through content-visibility. The intrinsic
  // size reserves 100px for a card that hasn't been drawn yet, and the browser then remembers its
  // real height, which keeps the scrollbar steady. A role without a label is shown by its key.
  return (
    <>
      <Toolbar>
        <SearchField label="Search people" value={search} onValueChange={setSearch} />
      </Toolbar>
      {people.length === 0 && <EmptyState icon={SearchX} title="Nobody found" />}
      <div className="grid grid-cols-1 gap-3 sm:grid-cols-2 xl:grid-cols-3">
        {people.map(({ id, profile, email, role, teams: own }) => (
          <Card
            key={id}
            className="flex items-start gap-3 [contain-intrinsic-size:auto_100px] [content-visibility:auto]"
          >
            <Avatar name={profile.name} src={profile.avatarUrl} className="size-10" />
            <div className="min-w-0 flex-1">
              <p className="truncate font-medium">{profile.name}</p>
              <a
                href={`mailto:${email}`}
                className="block truncate py-0.5 text-muted-foreground hover:underline"
              >
                {email}
              </a>
              <p className="mt-2 flex flex-wrap gap-1">
                <Badge tone="outline">{roleLabels[role] ?? role}</Badge>
                {own.map((team) => (
                  <Badge key={team.id}>{`${team.icon || '👥'} ${team.name}`}</Badge>
                ))}
              </p>
            </div>
          </Card>
        ))}
      </div>
    </>
  )
}
