/*
 * Ranks people by their key results and shows each with a place, a progress bar and counts. The
 * ranking comes from rankMembers and is joined here with the members for names and pictures; the
 * check-in counts come from a query of their own and don't affect the order.
 */
import { useQuery } from '@tanstack/react-query'
import { Award } from 'lucide-react'
import { Avatar } from '#core/ui/Avatar.tsx'
import { Card } from '#core/ui/Card.tsx'
import { rankMembers } from '#lib/organizations/goals.ts'
import { plural } from '#lib/text.ts'
import { checkinCountsOf, type Goal } from '../records/goals.ts'
import type { OrganizationState } from '../records/organization.ts'
import { GoalProgressBar } from './GoalProgress.tsx'
import { placeOf } from './TeamLeaderboard.tsx'

/** The ten whose key results are furthest. */
export function MemberLeaderboard({
  state: { organization, members },
  goals,
}: {
  state: OrganizationState
  goals: readonly Goal[]
}) {
  // The list doesn't wait for this query: until it has data, or where a person has no entry, the
  // row shows a count of 0.
  const { data: checkins } = useQuery(checkinCountsOf(organization?.id))
  // People without a member record are dropped before the cut to ten, so they use up no place: if
  // the second of twelve is missing, the third moves up to second and ten rows still remain.
  const ranks = rankMembers(goals)
    .flatMap((rank) => {
      const member = members.find(({ user_id }) => user_id === rank.userId)
      return member ? { ...rank, profile: member.profile } : []
    })
    .slice(0, 10)
  // Without a ranked member the whole card is left out, heading included.
  if (ranks.length === 0) return null
  return (
    <Card>
      <h2 className="mb-2 flex items-center gap-2 font-medium">
        <Award aria-hidden className="size-4 text-warning" /> Member Leaderboard
      </h2>
      <ol className="divide-y">
        {ranks.map(({ userId, krCount, avgProgress, profile }, i) => (
          <li key={userId} className="flex items-center gap-3 py-2">
            <span className="w-6 text-center tabular-nums">{placeOf(i)}</span>
            <Avatar name={profile.name} src={profile.avatarUrl} />
            <span className="min-w-0 flex-1">
              <span className="block truncate">{profile.name}</span>
              <span className="block text-muted-foreground text-xs">
                {plural(krCount, 'KR')} · {plural(checkins?.get(userId) ?? 0, 'check-in')}
              </span>
            </span>
            <span className="w-32">
              <GoalProgressBar progress={avgProgress} status="in_progress" showLabel />
            </span>
          </li>
        ))}
      </ol>
    </Card>
  )
}
