import { clamp, mean } from '../number.ts'
import type { GoalFigures } from './goals.ts'

export interface OrgAnalyticsSummary {
  memberGrowth: never[]
  roleDistribution: { role: string; count: number; fill: string }[]
  teamSizes: { team: string; count: number }[]
  activityByWeek: { week: string; count: number }[]
  topContributors: {
    userId: string
    name: string
    activityCount: number
    avatarUrl: string | null
  }[]
}

interface SummaryParts {
  members: readonly { role: string }[]
  teams: readonly { id: string; name: string }[]
  teamMemberCounts: Record<string, number | undefined>
  activities: readonly { actor_id: string | null; created_at: string }[]
  personOf: (id: string) => { name: string; avatarUrl: string | null }
  now: Date
}

const roles = ['org_admin', 'team_lead', 'member']

/** The Monday, in local time, of the week that a moment lies in. */
function weekStart(moment: Date): Date {
  const date = new Date(moment.getFullYear(), moment.getMonth(), moment.getDate())
  date.setDate(date.getDate() - ((date.getDay() + 6) % 7))
  return date
}

/** What an organisation looks like in figures; nothing while it has no members. */
export function summarizeOrganization(parts: SummaryParts): OrgAnalyticsSummary | undefined {
  const { members, teams, teamMemberCounts, activities, personOf, now } = parts
  if (members.length === 0) return undefined
  const starts = [21, 14, 7, 0].map((days) => {
    const day = new Date(now)
    day.setDate(day.getDate() - days)
    return weekStart(day)
  })
  const counts = new Map<string, number>()
  for (const { actor_id: id } of activities) if (id) counts.set(id, (counts.get(id) ?? 0) + 1)
  return {
    memberGrowth: [],
    roleDistribution: roles.flatMap((role, i) => {
      const count = members.filter((member) => member.role === role).length
      return count ? [{ role, count, fill: `hsl(var(--chart-${i + 1}))` }] : []
    }),
    teamSizes: teams.map(({ id, name }) => ({
      team: name.length > 15 ? `${name.slice(0, 15)}...` : name,
      count: teamMemberCounts[id] ?? 0,
    })),
    activityByWeek: starts.map((start, i) => {
      const end = starts[i + 1] ?? now
      return {
        week: start.toLocaleDateString('en-US', { month: 'short', day: 'numeric' }),
        count: activities.filter(({ created_at }) => {
          const moment = new Date(created_at)
          return moment >= start && moment < end
        }).length,
      }
    }),
    topContributors: [...counts]
      .sort((a, b) => b[1] - a[1])
      .slice(0, 5)
      .map(([userId, activityCount]) => ({ userId, activityCount, ...personOf(userId) })),
  }
}

export interface HealthDimension {
  label: string
  score: number
  weight: number
  detail: string
}

export interface OrgHealth {
  overall: number
  grade: string
  trend: 'up' | 'down' | 'stable'
  dimensions: HealthDimension[]
  risks: string[]
  highlights: string[]
}

const grades: [least: number, grade: string][] = [
  [90, 'A'],
  [80, 'B'],
  [70, 'C'],
  [60, 'D'],
]
export const gradeOf = (score: number): string =>
  grades.find(([least]) => score >= least)?.[1] ?? 'F'

/** One score for an organisation, from what its goals, members and teams show. */
export function computeOrgHealth(
  goals: readonly GoalFigures[],
  members: readonly { role: string }[],
  teams: readonly { id: string }[],
  summary: Pick<OrgAnalyticsSummary, 'activityByWeek'> | undefined,
): OrgHealth {
  const live = goals.filter((goal) => goal.goal_type === 'objective' && goal.status !== 'cancelled')
  const count = (status: string) => live.filter((goal) => goal.status === status).length
  const shareOf = (part: number) => (live.length ? (part / live.length) * 100 : 0)
  const progress = mean(live.map((goal) => goal.progress))
  const completed = shareOf(count('completed'))
  const atRisk = shareOf(count('at_risk'))

  const covered = new Set(goals.flatMap(({ team_id }) => team_id ?? [])).size
  const coverage = teams.length ? (covered / teams.length) * 100 : 0

  const weeks = (summary?.activityByWeek ?? []).map((week) => week.count)
  const recent = mean(weeks.slice(-2))
  const earlier = weeks.slice(0, -2).length ? mean(weeks.slice(-4, -2)) : recent
  const ratio = earlier === 0 ? 1 : recent / earlier

  const admins = members.filter(({ role }) => role === 'org_admin').length
  const adminShare = members.length ? admins / members.length : 0
  const structure =
    members.length >= 3 && adminShare > 0 && adminShare <= 0.3 ? 90 : adminShare > 0.5 ? 50 : 70

  const dimensions: HealthDimension[] = [
    {
      label: 'Goal Progress',
      weight: 30,
      score: Math.min(100, Math.round(0.6 * progress + 0.4 * completed)),
      detail: `${Math.round(progress)}% avg progress, ${Math.round(completed)}% completed`,
    },
    {
      label: 'Goal Health',
      weight: 20,
      score: Math.max(0, Math.round(100 - 2.5 * atRisk)),
      detail: `${count('at_risk')} of ${live.length} objectives at risk`,
    },
    {
      label: 'Team Coverage',
      weight: 15,
      score: teams.length ? Math.round(coverage) : 50,
      detail: `${covered}/${teams.length} teams have goals`,
    },
    {
      label: 'Engagement',
      weight: 20,
      score: weeks.length < 2 ? 50 : clamp(Math.round(60 * ratio + 20), 0, 100),
      detail: 'Based on recent activity trends',
    },
    {
      label: 'Structure',
      weight: 15,
      score: Math.min(100, structure + (teams.length && members.length ? 10 : 0)),
      detail: `${members.length} members, ${teams.length} teams, ${admins} admins`,
    },
  ]
  const overall = Math.round(
    dimensions.reduce((sum, { score, weight }) => sum + score * weight, 0) / 100,
  )
  const [goalProgress, , , engagement] = dimensions.map(({ score }) => score) as [
    number,
    number,
    number,
    number,
  ]
  const text = (holds: boolean | 0, said: string) => (holds ? [said] : [])
  return {
    overall,
    grade: gradeOf(overall),
    trend:
      engagement > 65 && goalProgress > 50
        ? 'up'
        : engagement < 40 || goalProgress < 30
          ? 'down'
          : 'stable',
    dimensions,
    risks: [
      ...text(live.length > 0 && progress < 30, 'Average goal progress is below 30%'),
      ...text(atRisk > 30, `${Math.round(atRisk)}% of objectives are at risk`),
      ...text(teams.length > 0 && coverage < 50, 'Less than half of teams have assigned goals'),
      ...text(members.length > 5 && adminShare > 0.5, 'High admin-to-member ratio'),
    ],
    highlights: [
      ...text(completed > 50, `${Math.round(completed)}% of objectives completed`),
      ...text(teams.length > 0 && members.length >= 5, 'Well-structured team organization'),
    ],
  }
}
