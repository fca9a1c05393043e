import { streakOf } from './inboxHealth.ts'

export interface RingScore {
  id: 'efficiency' | 'organization' | 'response'
  score: number
}

/** In days. */
export interface Streak {
  id: 'allRead' | 'fastReplies' | 'inboxZero'
  current: number
  best: number
}

/** What one thread is worth that was read, starred, labelled or put away. */
const worth = { read: 1, starred: 2, labeled: 3, archived: 5 } as const

/** The points at which a level begins: 0, 100, 300, 600 and so on. */
const startOf = (level: number) => 50 * level * (level - 1)

function levelOf(points: number): number {
  let level = 1
  while (startOf(level + 1) <= points) level += 1
  return level
}

/** What can be reached, and how much of what it takes. */
const achievements = [
  { id: 'inboxZero', by: 'inboxZero', target: 1 },
  { id: 'week', by: 'streakDays', target: 7 },
  { id: 'month', by: 'streakDays', target: 30 },
  { id: 'tidy', by: 'labeled', target: 25 },
  { id: 'cleared', by: 'archived', target: 100 },
  { id: 'levelFive', by: 'level', target: 5 },
] as const

/** Names of streaks, by their days. */
export const milestones = [
  { days: 3, id: 'gettingStarted', emoji: '🔥' },
  { days: 7, id: 'onFire', emoji: '⚡' },
  { days: 14, id: 'unstoppable', emoji: '🚀' },
  { days: 30, id: 'legendary', emoji: '👑' },
] as const

export interface ThreadCounts {
  /** Those that are neither archived nor in the trash. */
  threads: number
  unread: number
  starred: number
  unlabeled: number
  archived: number
}

/** What somebody has done in their mailbox, in points; the last of the scores is today's. */
export function productivityStats(counts: ThreadCounts, scores: readonly number[] = []) {
  const { threads, unread, starred, unlabeled, archived } = counts
  const done = { read: threads - unread, starred, labeled: threads - unlabeled, archived }
  const breakdown = {
    read: done.read * worth.read,
    starred: done.starred * worth.starred,
    labeled: done.labeled * worth.labeled,
    archived: done.archived * worth.archived,
  }
  const totalXp = breakdown.read + breakdown.starred + breakdown.labeled + breakdown.archived
  const level = levelOf(totalXp)
  const [xpForCurrent, xpForNext] = [startOf(level), startOf(level + 1)]
  const streakDays = streakOf(scores)
  const reached = { ...done, level, streakDays, inboxZero: unread === 0 ? 1 : 0 }
  return {
    level,
    totalXp,
    xpForCurrent,
    xpForNext,
    progressPct: ((totalXp - xpForCurrent) / (xpForNext - xpForCurrent)) * 100,
    streakDays,
    milestone: milestones.findLast(({ days }) => days <= streakDays),
    breakdown,
    achievements: achievements.map(({ id, by, target }) => ({
      id,
      target,
      progress: Math.min(target, reached[by]),
      isUnlocked: reached[by] >= target,
    })),
    goals: [
      { id: 'reply', target: 10, progress: Math.min(10, done.read) },
      { id: 'clear', target: 20, progress: Math.min(20, done.archived + done.read) },
      { id: 'respond-fast', target: 5, progress: Math.min(5, done.starred) },
      { id: 'organize', target: 8, progress: Math.min(8, done.labeled) },
    ] as const,
  }
}

const windows = [
  { id: 'early', startHour: 6, endHour: 9 },
  { id: 'morning', startHour: 9, endHour: 12 },
  { id: 'midday', startHour: 12, endHour: 14 },
  { id: 'afternoon', startHour: 14, endHour: 17 },
  { id: 'evening', startHour: 17, endHour: 20 },
] as const

/** The parts of a working day, the quieter the better for work that wants one's whole mind. */
export function focusWindows(hours: readonly (readonly [number, number, number])[]) {
  const perHour = windows.map(({ startHour, endHour }) => {
    const inside = hours.filter(
      ([weekday, hour]) => weekday <= 5 && hour >= startHour && hour < endHour,
    )
    return inside.reduce((sum, [, , count]) => sum + count, 0) / (endHour - startHour)
  })
  const all = perHour.reduce((sum, count) => sum + count, 0)
  return windows.map((each, at) => ({
    ...each,
    score: all === 0 ? 100 : Math.round(100 * (1 - perHour[at]! / all)),
  }))
}

/** Of several that are equally good, the last. */
export const bestWindow = <T extends { score: number }>(all: readonly T[]): T | undefined =>
  all.reduce<T | undefined>(
    (best, each) => (each.score >= (best?.score ?? 0) ? each : best),
    undefined,
  )
