/** What someone did with the mails they got. */
export interface ReaderHistory {
  sends: number
  opens: number
  clicks: number
  last_engaged_at: string | null
  /** The share of mails that were opened, of the earlier and of the later half. */
  first_half: number | null
  second_half: number | null
}

export type Grade = 'A' | 'B' | 'C' | 'D' | 'F'
export type Trend = 'rising' | 'declining' | 'stable' | 'unknown'

const grades: [least: number, grade: Grade][] = [
  [80, 'A'],
  [60, 'B'],
  [40, 'C'],
  [20, 'D'],
  [0, 'F'],
]

const recency: [days: number, score: number][] = [
  [7, 25],
  [14, 20],
  [30, 15],
  [60, 8],
  [90, 3],
]

/** From 0 to 100: how often someone opens and clicks, how lately, and whether that grows. */
export function engagementScore(history: ReaderHistory, now = Date.now()) {
  const { sends, opens, clicks, last_engaged_at, first_half, second_half } = history
  const of = (part: number) => (sends ? part / sends : 0)
  const days = last_engaged_at ? Math.floor((now - Date.parse(last_engaged_at)) / 86_400_000) : null
  const openScore = Math.round(of(opens) * 30)
  const clickScore = Math.round(Math.min(of(clicks) * 3, 1) * 30)
  const recencyScore = days === null ? 0 : (recency.find(([within]) => days <= within)?.[1] ?? 0)
  const frequencyScore = Math.min(15, Math.round(of(opens + clicks) * 15))
  const score = Math.min(100, openScore + clickScore + recencyScore + frequencyScore)
  const change = Number(second_half) - Number(first_half)
  const trend: Trend =
    sends < 4 ? 'unknown' : change > 0.1 ? 'rising' : change < -0.1 ? 'declining' : 'stable'
  return {
    openScore,
    clickScore,
    recencyScore,
    frequencyScore,
    score,
    days,
    trend,
    grade: grades.find(([least]) => score >= least)?.[1] ?? 'F',
  }
}
