/*
 * Shows the teams in the order that rankTeams gives them, each with its number of objectives, its
 * average progress and, where there are some, its goals at risk. It also holds the helper that
 * writes a place, which the member leaderboard shares so that both lists number their rows alike.
 */
import { TriangleAlert, Trophy } from 'lucide-react'
import { Badge } from '#core/ui/Badge.tsx'
import { Card } from '#core/ui/Card.tsx'
import { rankTeams } from '#lib/organizations/goals.ts'
import { plural } from '#lib/text.ts'
import type { Goal } from '../records/goals.ts'
import type { OrgTeam } from '../records/organization.ts'
import { GoalProgressBar } from './GoalProgress.tsx'

const medals = ['🥇', '🥈', '🥉']
/**
 * Takes an index that starts at 0: index 0 gives the gold medal, and index 3 is past the medals
 * and gives "4.".
 */
export const placeOf = (index: number) => medals[index] ?? `${index + 1}.`

/** Teams by how far their goals are. */
export function TeamLeaderboard({
  teams,
  goals,
}: {
  teams: readonly OrgTeam[]
  goals: readonly Goal[]
}) {
  const ranks = rankTeams(teams, goals)
  // With no ranked team there is no card at all, rather than a heading over an empty list.
  if (ranks.length === 0) return null
  // The bar gets a fixed status because it stands for an average over goals, which has no status
  // of its own.
  return (
    <Card>
      <h2 className="mb-2 flex items-center gap-2 font-medium">
        <Trophy aria-hidden className="size-4 text-warning" /> Team Leaderboard
      </h2>
      <ol className="divide-y">
        {ranks.map(({ team, objectiveCount, avgProgress, atRiskCount }, i) => (
          <li key={team.id} className="flex items-center gap-3 py-2">
            <span className="w-6 text-center tabular-nums">{placeOf(i)}</span>
            <span aria-hidden>{team.icon || '👥'}</span>
            <span className="min-w-0 flex-1 truncate">{team.name}</span>
            {atRiskCount > 0 && (
              <Badge tone="warning">
                <TriangleAlert aria-label="At risk" className="size-3" /> {atRiskCount}
              </Badge>
            )}
            <Badge>{plural(objectiveCount, 'OKR')}</Badge>
            <span className="w-32">
              <GoalProgressBar progress={avgProgress} status="in_progress" showLabel />
            </span>
          </li>
        ))}
      </ol>
    </Card>
  )
}
