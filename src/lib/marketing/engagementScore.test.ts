/*
 * Checks the score, grade and trend of made-up histories against a fixed time, so that the days
 * since the last engagement never shift.
 */
import { expect, it } from 'vitest'
import { engagementScore } from './engagementScore.ts'

const now = Date.parse('2027-03-31T12:00:00Z')
const ago = (days: number) => new Date(now - days * 86_400_000).toISOString()
const history = (
  sends: number,
  opens: number,
  clicks: number,
  days: number | null,
  halves = [0.5, 0.5],
) => ({
  sends,
  opens,
  clicks,
  last_engaged_at: days === null ? null : ago(days),
  first_half: halves[0]!,
  second_half: halves[1]!,
})

// The second case adds 15 for opens, 18 for clicks, 25 for recency and 11 for frequency.
it.each([
  [history(0, 0, 0, null), 0, 'F', 'unknown'],
  [history(10, 5, 2, 3), 69, 'B', 'stable'],
  [history(10, 5, 2, 8), 64, 'B', 'stable'],
  [history(10, 10, 10, 91, [0, 1]), 75, 'B', 'rising'],
  [history(3, 3, 3, 1, [1, 0]), 100, 'A', 'unknown'],
])('scores %j', (given, score, grade, trend) => {
  expect(engagementScore(given, now)).toMatchObject({ score, grade, trend })
})
