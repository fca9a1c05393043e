import { saveTextFile } from '#core/files/saveTextFile.ts'
import { writeDate } from '#core/ui/notation.ts'
import { toast } from '#core/ui/toast.tsx'
import { writeQuotedCsv } from '#lib/csv.ts'
import { utcToday } from '#lib/day.ts'
import { roleLabels } from '#lib/organizations/roles.ts'
import type { OrgMember, OrgTeam } from '../records/organization.ts'

type Exported = Pick<OrgMember, 'user_id' | 'role' | 'created_at'> & { profile: { name: string } }
type Assignments = ReadonlyMap<string, readonly string[]>

/**
 * Names come in the order of teams; a member without an entry in the map gets an empty list.
 */
const teamsOf = ({ user_id }: Exported, teams: readonly OrgTeam[], assignments: Assignments) =>
  teams.filter(({ id }) => assignments.get(user_id)?.includes(id)).map(({ name }) => name)

export const membersToCsv = (
  members: readonly Exported[],
  teams: readonly OrgTeam[],
  assignments: Assignments,
): string =>
  writeQuotedCsv(
    ['Name', 'Role', 'Teams', 'Joined Date'],
    members.map((member) => [
      member.profile.name || 'Unknown',
      roleLabels[member.role] ?? member.role,
      teamsOf(member, teams, assignments).join('; ') || 'None',
      writeDate(member.created_at),
    ]),
  )

export function exportMembers(
  kind: 'CSV' | 'JSON',
  members: readonly Exported[],
  teams: readonly OrgTeam[],
  assignments: Assignments,
  organization: string,
): void {
  // Each run of whitespace becomes one hyphen, so “Acme  Labs” gives “acme-labs”.
  const place = organization.replace(/\s+/g, '-').toLowerCase()
  const name = `${place}-members-${utcToday()}.${kind.toLowerCase()}`
  if (kind === 'CSV') saveTextFile(name, membersToCsv(members, teams, assignments), 'text/csv')
  else {
    // An empty name stays empty here, where the CSV writes “Unknown”.
    const list = members.map((member) => ({
      name: member.profile.name,
      role: member.role,
      teams: teamsOf(member, teams, assignments),
      joined: member.created_at,
    }))
    saveTextFile(name, JSON.stringify({ organization, members: list }, null, 2), 'application/json')
  }
  toast.success(`Exported ${members.length} members to ${kind}`)
}
