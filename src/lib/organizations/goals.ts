import { clamp, mean, percentOfWhole } from '../number.ts'

export type GoalStatus = 'not_started' | 'in_progress' | 'at_risk' | 'completed' | 'cancelled'

/** What the rules read of an objective or key result. */
export interface GoalFigures {
  id: string
  title: string
  goal_type: string
  status: string
  progress: number
  team_id: string | null
  owner_id: string | null
  due_date: string | null
  created_at: string
  last_checkin_at: string | null
  confidence: string | null
  key_results?: GoalFigures[]
}

export const withKeyResults = <Goal extends { key_results?: Goal[] }>(goals: readonly Goal[]) =>
  goals.flatMap((goal) => [goal, ...(goal.key_results ?? [])])

/** As the database has it: from where a figure started to where it should be, up or down, in percent. */
export function measuredProgress(start: number, now: number, target: number): number {
  if (start === target) return now >= target ? 100 : 0
  const part = (now - start) / (target - start)
  return part >= 1 ? 100 : clamp(Math.floor(part * 100 + 0.5), 0, 99)
}

/** How far objectives are on average: each by its key results, or by its own figure without any. */
export const alignmentAverage = (
  objectives: readonly { progress: number; key_results?: { progress: number }[] }[],
): number =>
  Math.round(
    mean(
      objectives.map(({ progress, key_results: results = [] }) =>
        results.length ? mean(results.map((result) => result.progress)) : progress,
      ),
    ),
  )

export interface GoalHealthSummary {
  score: number
  goalCompletionRate: number
  avgProgress: number
  checkinFrequency: number
  atRiskPercentage: number
}

export function computeGoalHealth(
  goals: readonly GoalFigures[],
  checkins: number,
  expected: number,
): GoalHealthSummary {
  if (expected === 0) {
    const none = { goalCompletionRate: 0, avgProgress: 0, checkinFrequency: 0, atRiskPercentage: 0 }
    return { score: 100, ...none }
  }
  const items = withKeyResults(goals)
  const rate = (status: string) =>
    Math.round(percentOfWhole(items.filter((item) => item.status === status).length, items.length))
  const goalCompletionRate = rate('completed')
  const atRiskPercentage = rate('at_risk')
  const avgProgress = Math.round(mean(items.map(({ progress }) => progress)))
  const checkinFrequency = Math.min(100, Math.round((checkins / Math.max(1, expected)) * 100))
  return {
    score: Math.round(
      0.3 * goalCompletionRate +
        0.3 * avgProgress +
        0.2 * checkinFrequency +
        0.2 * (100 - atRiskPercentage),
    ),
    goalCompletionRate,
    avgProgress,
    checkinFrequency,
    atRiskPercentage,
  }
}

export interface TeamRank<Team> {
  team: Team
  objectiveCount: number
  avgProgress: number
  atRiskCount: number
}

/** Teams by how far their goals are; without goals a team has no place. */
export function rankTeams<Team extends { id: string }>(
  teams: readonly Team[],
  goals: readonly GoalFigures[],
): TeamRank<Team>[] {
  return teams
    .map((team) => {
      const own = goals.filter(({ team_id }) => team_id === team.id)
      const items = withKeyResults(own)
      return {
        team,
        objectiveCount: own.length,
        avgProgress: Math.round(mean(items.map(({ progress }) => progress))),
        atRiskCount: items.filter(({ status }) => status === 'at_risk').length,
      }
    })
    .filter(({ objectiveCount }) => objectiveCount > 0)
    .sort((a, b) => b.avgProgress - a.avgProgress)
}

const dayLength = 86_400_000
const isOpen = ({ status }: GoalFigures) => status !== 'completed' && status !== 'cancelled'

/** No word of it for a week, counted from when it was set. */
export const isStale = (goal: GoalFigures, now: Date): boolean =>
  isOpen(goal) &&
  now.getTime() - Date.parse(goal.last_checkin_at ?? goal.created_at) >= 7 * dayLength

export interface GoalRisk {
  goal: GoalFigures
  kind: 'stale' | 'low_confidence' | 'overdue' | 'no_owner' | 'behind_schedule'
  severity: 'high' | 'medium' | 'low'
  reason: string
}

const severities = ['high', 'medium', 'low']

/** What is about to go wrong, the gravest first, from what everybody can see in the goals. */
export function goalRisks(goals: readonly GoalFigures[], now: Date, today: string): GoalRisk[] {
  const risks = withKeyResults(goals)
    .filter(isOpen)
    .flatMap((goal): GoalRisk[] => {
      const { due_date: due, progress } = goal
      const found: GoalRisk[] = []
      const add = (kind: GoalRisk['kind'], severity: GoalRisk['severity'], reason: string) =>
        found.push({ goal, kind, severity, reason })
      if (due && due < today) add('overdue', 'high', `It was due on ${due}.`)
      else if (due) {
        const start = Date.parse(goal.created_at)
        const end = Date.parse(`${due}T23:59:59`)
        const passed = clamp((now.getTime() - start) / Math.max(end - start, 1), 0, 1) * 100
        if (passed - progress >= 25)
          add(
            'behind_schedule',
            passed - progress >= 50 ? 'high' : 'medium',
            `${Math.round(passed)}% of the time has passed, and ${progress}% is done.`,
          )
      }
      if (goal.confidence === 'off_track' || goal.confidence === 'at_risk')
        add('low_confidence', 'medium', 'The last check-in was not confident.')
      if (isStale(goal, now)) add('stale', 'medium', 'Nobody has checked in for a week or more.')
      if (!goal.owner_id) add('no_owner', 'low', 'Nobody looks after it.')
      return found
    })
  return risks.sort((a, b) => severities.indexOf(a.severity) - severities.indexOf(b.severity))
}

export interface MemberRank {
  userId: string
  krCount: number
  avgProgress: number
}

/** Those who own key results, by how far these are. */
export function rankMembers(goals: readonly GoalFigures[]): MemberRank[] {
  const keyResults = goals.flatMap(({ key_results = [] }) => key_results)
  return [...new Set(keyResults.flatMap(({ owner_id }) => owner_id ?? []))]
    .map((userId) => {
      const own = keyResults.filter(({ owner_id }) => owner_id === userId)
      const avgProgress = Math.round(mean(own.map(({ progress }) => progress)))
      return { userId, krCount: own.length, avgProgress }
    })
    .sort((a, b) => b.avgProgress - a.avgProgress || b.krCount - a.krCount)
}
