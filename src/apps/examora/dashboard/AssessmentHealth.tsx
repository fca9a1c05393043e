/*
 * Turns the raw counts of an assessment into rounded percentages and shows them as a row with a
 * title, a status and a bar. healthOf does the rounding first, and healthScore then weighs the
 * rounded values, so the score agrees with the numbers printed below it. A null average runs
 * through both and ends as "No results yet" without a bar.
 */
import { Badge } from '#core/ui/Badge.tsx'
import { Bar } from '#core/ui/Bar.tsx'
import { plural } from '#lib/text.ts'
import type { Assessment } from '../records/assessments.ts'

interface Health {
  id: string
  title: string
  status: string
  /** Null until somebody has a result. */
  avgScore: number | null
  /**
   * A whole percentage, rounded down: 199 of 200 give 99, where rounding to the nearest would say
   * 100. With nobody invited it is 0, which avoids a division by zero.
   */
  completionRate: number
  candidateCount: number
}

/**
 * Plain counts, and the average before it is rounded.
 */
interface Counted {
  invited: number
  completed: number
  average: number | null
}

export const healthOf = (
  { id, title, status }: Assessment,
  { invited, completed, average }: Counted,
): Health => ({
  id,
  title,
  status,
  avgScore: average === null ? null : Math.round(average),
  // All but one are not everybody.
  completionRate: invited > 0 ? Math.floor((100 * completed) / invited) : 0,
  candidateCount: invited,
})

/** How people do and how many get to the end, in one number. */
export const healthScore = ({
  avgScore,
  completionRate,
}: Pick<Health, 'avgScore' | 'completionRate'>): number | null =>
  avgScore === null ? null : Math.round((avgScore * 6 + completionRate * 4) / 10)

/**
 * Both limits belong to the better colour: 70 is still success and 40 still warning.
 */
const colorOf = (score: number) =>
  score >= 70 ? 'var(--success)' : score >= 40 ? 'var(--warning)' : 'var(--destructive)'

export function AssessmentHealth({ onOpen, ...health }: Health & { onOpen: () => void }) {
  const { title, status, avgScore, completionRate, candidateCount } = health
  const score = healthScore(health)
  return (
    <div className="flex flex-col gap-1.5">
      <div className="flex items-center gap-2">
        <button type="button" onClick={onOpen} className="finger-room flex min-w-0 font-medium">
          <span className="truncate hover:underline">{title}</span>
        </button>
        <Badge tone={status === 'active' ? 'success' : 'neutral'}>{status}</Badge>
        {score === null ? (
          <span className="ml-auto text-muted-foreground">No results yet</span>
        ) : (
          <span className="ml-auto font-medium tabular-nums" style={{ color: colorOf(score) }}>
            {score}%
          </span>
        )}
      </div>
      {score !== null && <Bar fraction={score / 100} color={colorOf(score)} />}
      <p className="text-muted-foreground text-xs">
        {avgScore !== null && `Avg: ${avgScore}% · `}Completion: {completionRate}% ·{' '}
        {plural(candidateCount, 'candidate')}
      </p>
    </div>
  )
}
