import { readObject } from '../read.ts'
import { longDay } from './longDay.ts'

/** What a percentage comes to. Whether somebody has passed is another question, which their test decides. */
const grades = [
  { from: 90, letter: 'A+', label: 'Exceptional', color: 'var(--success)' },
  { from: 80, letter: 'A', label: 'Excellent', color: 'var(--success)' },
  { from: 70, letter: 'B', label: 'Good', color: 'var(--primary)' },
  { from: 60, letter: 'C', label: 'Average', color: 'var(--warning)' },
  { from: 50, letter: 'D', label: 'Below Average', color: 'var(--warning)' },
  {
    from: Number.NEGATIVE_INFINITY,
    letter: 'F',
    label: 'Needs Improvement',
    color: 'var(--destructive)',
  },
] as const

export const gradeForPercentage = (percentage: number) =>
  grades.find(({ from }) => percentage >= from) ?? grades[5]

export const scoreBands = [
  { label: '0-20', most: 20, color: '#ef4444' },
  { label: '21-40', most: 40, color: '#f97316' },
  { label: '41-60', most: 60, color: '#eab308' },
  { label: '61-80', most: 80, color: '#22c55e' },
  { label: '81-100', most: Number.POSITIVE_INFINITY, color: '#10b981' },
] as const

/** How many results fall into each band, those on its upper end included. */
export function scoreDistribution(results: readonly { percentage: number | null }[]) {
  const counts = scoreBands.map(({ label }) => ({ label, count: 0 }))
  for (const { percentage } of results) {
    if (percentage !== null)
      counts[scoreBands.findIndex(({ most }) => percentage <= most)]!.count += 1
  }
  return counts
}

/** The percentage reached in each section, by its name. */
export const sectionsOf = (scores: unknown): { name: string; score: number }[] =>
  Object.entries(readObject(scores)).flatMap(([name, score]) =>
    typeof score === 'number' ? [{ name, score }] : [],
  )

interface Reported {
  candidate_name: string
  assessment_title: string
  percentage: number | null
  passed: boolean | null
  total_score: number
  max_score: number
  completed_at: string | null
  section_scores: unknown
  ai_summary: string | null
}

/** A result as plain text, for a letter or a chat. */
export function resultReport(result: Reported): string {
  const { percentage, passed, completed_at, ai_summary } = result
  const grade = gradeForPercentage(percentage ?? 0)
  const sections = sectionsOf(result.section_scores)
  const line = ({ name, score }: { name: string; score: number }) =>
    `  ${name}: ${Math.round(score)}%`
  const byScore = sections.toSorted((a, b) => b.score - a.score)
  return [
    `Assessment Report — ${result.candidate_name}`,
    `Assessment: ${result.assessment_title}`,
    percentage === null
      ? 'Score: No data'
      : `Score: ${percentage}% (${grade.letter} — ${grade.label})`,
    ...(percentage === null ? [] : [`Status: ${passed ? 'PASSED' : 'FAILED'}`]),
    `Points: ${result.total_score}/${result.max_score}`,
    ...(completed_at ? [`Completed: ${longDay(completed_at)}`] : []),
    '',
    'Section Scores:',
    ...sections.map(line),
    '',
    'Top Strengths:',
    ...byScore
      .filter(({ score }) => score >= 70)
      .slice(0, 3)
      .map(line),
    '',
    'Areas for Growth:',
    ...byScore
      .filter(({ score }) => score < 70)
      .reverse()
      .slice(0, 3)
      .map(line),
    ...(ai_summary ? ['', 'AI Summary:', ai_summary] : []),
  ].join('\n')
}
