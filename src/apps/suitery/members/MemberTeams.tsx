/*
 * Draws a member's teams as overlapping circles, with all their names in a tooltip and in the
 * label for screen readers. With five teams it shows three signs and “+2”; with none it draws
 * nothing.
 */
import { Tooltip } from '#core/ui/Tooltip.tsx'
import type { OrgTeam } from '../records/organization.ts'

interface MemberTeamsProps {
  teamIds: readonly string[]
  teams: readonly OrgTeam[]
}

/** The signs of the first three teams, and how many more there are. */
export function MemberTeams({ teamIds, teams }: MemberTeamsProps) {
  // The order follows teams, not teamIds, and an id without a matching team is dropped.
  const own = teams.filter(({ id }) => teamIds.includes(id))
  if (own.length === 0) return null
  const names = own.map(({ name }) => name).join(', ')
  const circle =
    'flex size-6 items-center justify-center rounded-full border-2 border-card bg-accent text-xs'
  return (
    <Tooltip content={names}>
      <span role="img" aria-label={names} className="flex -space-x-1.5">
        {own.slice(0, 3).map(({ id, icon }) => (
          <span key={id} className={circle}>
            {icon || '👥'}
          </span>
        ))}
        {own.length > 3 && <span className={circle}>+{own.length - 3}</span>}
      </span>
    </Tooltip>
  )
}
