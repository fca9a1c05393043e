import type { Activity } from './deal.ts'

const week = 7 * 86_400_000

/** What was done in each of the last weeks, the one that ends now at the end. */
export function countByWeek(activities: readonly Activity[], now: number, weeks = 12): number[] {
  const counts = Array.from({ length: weeks }, () => 0)
  // Compared as texts first, since there are very many of them.
  const first = new Date(now - weeks * week).toISOString()
  for (const { completedAt, type } of activities) {
    if (!completedAt || completedAt < first || type === 'stage_change') continue
    const at = weeks - 1 - Math.floor((now - Date.parse(completedAt)) / week)
    if (at >= 0 && at < weeks) counts[at]! += 1
  }
  return counts
}
