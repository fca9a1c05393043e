import { addMonths, type Day } from '../day.ts'
import { sum } from '../number.ts'
import type { FullHistory, readerFigures } from './readerFigures.ts'

/** A reader as the daily look finds them. */
export interface SeenReader extends FullHistory {
  /** The months in which they joined and left, by the workspace's clock. */
  joined: string
  gone: string | null
  /** For how many days they have been there. */
  age: number
  tags: string[]
}

export interface Stage {
  stage: string
  count: number
  engagement: number
  age: number
  /** Those of them who are no longer subscribed. */
  left: number
}

export interface SegmentFigures {
  segment: string
  count: number
  recency: number
  frequency: number
  engagement: number
}

export interface Cohort {
  month: string
  members: number
  /** How many of them read something in a month. */
  active: Record<string, number>
}

const mailCounts = { readers: 0, sends: 0, opens: 0, clicks: 0, bounces: 0, leaves: 0 }
export interface TagCounts extends Record<keyof typeof mailCounts, number> {
  /** None for those who have no tag. */
  tag: string | null
}

/** Everything that is known of a whole list. */
export interface AudienceFigures {
  stages: Stage[]
  months: { month: string; total: number; left: number }[]
  segments: SegmentFigures[]
  grades: {
    average: number | null
    median: number | null
    readers: number
    several_devices: number
    any_device: number
    silent: number
    grades: Partial<Record<string, number>>
    risks: Partial<Record<string, number>>
    /** Who read last within 7, 14, 30 and 60 days, or longer ago. */
    recency: number[]
    /** Who read no mail of 90 days, up to 2, 5 or 10, or more. */
    frequency: number[]
  }
  cohorts: Cohort[]
  tags: TagCounts[]
  /** All mails, each counted once however many tags its reader has. */
  mails: Record<keyof typeof mailCounts, number>
}

const day = 86_400_000
const add = <Key>(counts: Map<Key, number>, key: Key, by = 1) =>
  counts.set(key, (counts.get(key) ?? 0) + by)
const place = (value: number, bounds: readonly number[]) => {
  const found = bounds.findIndex((most) => value <= most)
  return found < 0 ? bounds.length : found
}

interface Segment {
  count: number
  days: number
  often: number
  score: number
}

/** What was counted so far, as it is kept until the next readers are looked at. */
export interface BegunTally {
  stages: [string, { count: number; score: number; age: number; left: number }][]
  segments: [string, Segment][]
  joined: [string, number][]
  gone: [string, number][]
  cohorts: [string, Cohort][]
  tags: [string | null, Omit<TagCounts, 'tag'>][]
  mails: typeof mailCounts
  scores: [number, number][]
  grades: [string, number][]
  risks: [string, number][]
  recency: number[]
  frequency: number[]
  devices: { any: number; several: number }
  silent: number
}

/**
 * Counts a list as somebody goes through its readers one by one, so that the database never has to go through all. It can
 * be put away in between, and goes on from there.
 */
export function audienceTally(now = Date.now(), begun?: BegunTally) {
  const stages = new Map(begun?.stages)
  const segments = new Map(begun?.segments)
  const joined = new Map(begun?.joined)
  const gone = new Map(begun?.gone)
  const cohorts = new Map(begun?.cohorts)
  const tags = new Map(begun?.tags)
  const mails = { ...mailCounts, ...begun?.mails }
  const scores = new Map(begun?.scores)
  const grades = new Map(begun?.grades)
  const risks = new Map(begun?.risks)
  const recency = [...(begun?.recency ?? [0, 0, 0, 0, 0])]
  const frequency = [...(begun?.frequency ?? [0, 0, 0, 0, 0])]
  const devices = { any: 0, several: 0, ...begun?.devices }
  let silent = begun?.silent ?? 0

  function count(reader: SeenReader, figures: ReturnType<typeof readerFigures>) {
    const name = figures.stage ?? (reader.lifecycle_stage || 'new')
    const stage = stages.get(name) ?? { count: 0, score: 0, age: 0, left: 0 }
    stages.set(name, stage)
    stage.count += 1
    stage.score += figures.score
    stage.age += reader.age
    if (reader.unsubscribed_at) stage.left += 1

    add(joined, reader.joined)
    if (reader.gone) add(gone, reader.gone)
    const cohort = cohorts.get(reader.joined) ?? { month: reader.joined, members: 0, active: {} }
    cohorts.set(reader.joined, cohort)
    cohort.members += 1
    for (const month of reader.months) cohort.active[month] = (cohort.active[month] ?? 0) + 1

    const own = reader.tags.length ? new Set(reader.tags) : [null]
    const rows = [mails]
    for (const tag of own) {
      const row = tags.get(tag) ?? { ...mailCounts }
      tags.set(tag, row)
      rows.push(row)
    }
    for (const row of rows) {
      row.readers += 1
      for (const key of ['sends', 'opens', 'clicks', 'bounces', 'leaves'] as const) {
        row[key] += reader[key]
      }
    }
    if ('grade' in figures) judge(reader, figures)
  }

  function judge(
    reader: SeenReader,
    figures: Extract<ReturnType<typeof readerFigures>, { grade: unknown }>,
  ) {
    const { last_engaged_at } = reader
    const days = last_engaged_at ? Math.floor((now - Date.parse(last_engaged_at)) / day) : 365
    const segment = segments.get(figures.segment) ?? { count: 0, days: 0, often: 0, score: 0 }
    segments.set(figures.segment, segment)
    segment.count += 1
    segment.days += Math.min(days, 365)
    segment.often += reader.frequency
    segment.score += figures.score
    add(scores, figures.score)
    add(grades, figures.grade)
    add(risks, figures.risk_level)
    recency[place(days, [7, 14, 30, 60])]! += 1
    frequency[place(reader.frequency, [0, 2, 5, 10])]! += 1
    if (!last_engaged_at) silent += 1
    if (reader.devices > 0) devices.any += 1
    if (reader.devices > 1) devices.several += 1
  }

  const putAway = (): BegunTally => ({
    stages: [...stages],
    segments: [...segments],
    joined: [...joined],
    gone: [...gone],
    cohorts: [...cohorts],
    tags: [...tags],
    mails,
    scores: [...scores],
    grades: [...grades],
    risks: [...risks],
    recency,
    frequency,
    devices,
    silent,
  })

  /** What it comes to, on a day of the workspace. */
  function result(today: Day): AudienceFigures {
    const byCount = (a: { count: number }, b: { count: number }) => b.count - a.count
    const readers = sum([...scores.values()])
    return {
      stages: [...stages]
        .map(([stage, { count, score, age, left }]) => ({
          stage,
          count,
          engagement: Math.round(score / count),
          age: Math.round(age / count),
          left,
        }))
        .sort(byCount),
      months: Array.from({ length: 6 }, (_, i) => {
        const month = addMonths(`${today.slice(0, 7)}-01`, i - 5).slice(0, 7)
        const before = [...joined].filter(([each]) => each <= month)
        return { month, total: sum(before.map(([, n]) => n)), left: gone.get(month) ?? 0 }
      }),
      segments: [...segments]
        .map(([segment, { count, days, often, score }]) => ({
          segment,
          count,
          recency: Math.round(days / count),
          frequency: Math.round((often / count) * 10) / 10,
          engagement: Math.round(score / count),
        }))
        .sort(byCount),
      grades: {
        average: readers
          ? Math.round(sum([...scores].map(([score, n]) => score * n)) / readers)
          : null,
        median: medianOf(scores, readers),
        readers,
        several_devices: devices.several,
        any_device: devices.any,
        silent,
        grades: Object.fromEntries(grades),
        risks: Object.fromEntries(risks),
        recency,
        frequency,
      },
      cohorts: [...cohorts.values()].sort((a, b) => a.month.localeCompare(b.month)).slice(-12),
      tags: [...tags]
        .map(([tag, counts]) => ({ tag, ...counts }))
        .sort((a, b) => b.readers - a.readers)
        .slice(0, 500),
      mails,
    }
  }
  return { count, putAway, result }
}

/** The score of whoever stands in the middle. */
function medianOf(scores: ReadonlyMap<number, number>, readers: number): number | null {
  let passed = 0
  for (const [score, count] of [...scores].sort(([a], [b]) => a - b)) {
    passed += count
    if (passed > readers / 2) return score
  }
  return null
}
