import { percent } from '#lib/marketing/rates.ts'
import { sum } from '#lib/number.ts'

/** A reader, or several who are alike. */
export interface Judged {
  engagement_score: number | null
  bounce_type: string | null
  created_at: string
  has_left?: boolean
  /** False for those who have had no time to show how they read. */
  is_judged?: boolean
  readers?: number
}

const bands: [range: string, from: number, below: number][] = [
  ['90-100', 90, 101],
  ['70-89', 70, 90],
  ['50-69', 50, 70],
  ['30-49', 30, 50],
  ['10-29', 10, 30],
  ['0-9', 0, 10],
]

export const isJudged = ({ is_judged = true }: Judged) => is_judged
const scoreOf = ({ engagement_score }: Judged) => engagement_score ?? 0
const countOf = (groups: readonly Judged[]) => sum(groups.map(({ readers = 1 }) => readers))

/** How the engagement of a list spreads, from the keenest readers down. */
export const engagementHistogram = (readers: readonly Judged[]) =>
  bands.map(([range, from, below]) => {
    const count = countOf(
      readers.filter((reader) => scoreOf(reader) >= from && scoreOf(reader) < below),
    )
    return { range, count, pct: count ? Math.round((count / countOf(readers)) * 100) : 0 }
  })

/** One score for a list, from its bounces and its silent readers, once somebody’s reading can be judged; nothing for an empty one. */
export function listHealth(readers: readonly Judged[]) {
  if (readers.length === 0) return undefined
  const subscribers = readers.filter(({ has_left }) => !has_left)
  const judged = subscribers.filter(isJudged)
  const share = (part: readonly Judged[], all: readonly Judged[]) =>
    percent(countOf(part), countOf(all))
  const bounceRate = share(
    subscribers.filter(({ bounce_type }) => bounce_type),
    subscribers,
  )
  if (judged.length === 0) return { bounceRate, score: undefined, inactiveRate: undefined }
  const inactiveRate = share(
    judged.filter((reader) => scoreOf(reader) < 20),
    judged,
  )
  const avgEngagement = Math.round(
    sum(judged.map((each) => scoreOf(each) * (each.readers ?? 1))) / countOf(judged),
  )
  const score = 100 - 3 * bounceRate - 1.5 * inactiveRate + (avgEngagement > 50 ? 10 : 0)
  return {
    score: Math.min(100, Math.max(0, Math.round(score))),
    bounceRate,
    inactiveRate,
    avgEngagement,
  }
}

/** The latest twelve months in which people joined, oldest first. */
export function monthlySignups(readers: readonly Judged[]) {
  const months = new Map<string, Judged[]>()
  for (const reader of readers) {
    const month = reader.created_at.slice(0, 7)
    months.set(month, [...(months.get(month) ?? []), reader])
  }
  return [...months]
    .sort(([a], [b]) => a.localeCompare(b))
    .slice(-12)
    .map(([month, joined]) => ({
      month,
      total: countOf(joined),
      engaged: countOf(joined.filter((reader) => scoreOf(reader) >= 50)),
    }))
}

interface DayFigures {
  total_subscribers: number
  new_subscribers: number
  unsubscribes: number
}

/** How a list grew over some days, the oldest first. */
export function audienceGrowth(days: readonly DayFigures[]) {
  const first = days[0]?.total_subscribers ?? 0
  const last = days.at(-1)?.total_subscribers ?? 0
  const base = first || 1
  return {
    netGrowth: last - first,
    growthRate: days.length ? Math.round(((last - base) / base) * 1000) / 10 : 0,
    totalNew: sum(days.map((day) => day.new_subscribers)),
    totalChurned: sum(days.map((day) => day.unsubscribes)),
  }
}
