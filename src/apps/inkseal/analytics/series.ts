import { writeShortDate } from '#core/ui/notation.ts'
import { sum } from '#lib/number.ts'
import type { SigningDocument } from '../records/documents.ts'

type Dated = Pick<SigningDocument, 'status' | 'created_at' | 'completed_at' | 'signed_file_url'>

export interface DailyVolume {
  /** Of the calendar in UTC. */
  date: string
  sent: number
  completed: number
  signedPdf: number
}

const dayLength = 86_400_000

/** What was sent and completed on each of the last days, the oldest first. */
export function buildDailyVolume(
  agreements: readonly Dated[],
  days = 30,
  now = new Date(),
): DailyVolume[] {
  const volumes = new Map(
    Array.from({ length: days }, (_, i) => {
      const date = new Date(now.getTime() - (days - 1 - i) * dayLength).toISOString().slice(0, 10)
      return [date, { date, sent: 0, completed: 0, signedPdf: 0 }]
    }),
  )
  for (const { status, created_at, completed_at, signed_file_url } of agreements) {
    const created = volumes.get(created_at.slice(0, 10))
    if (created && status !== 'draft') created.sent += 1
    const completed = completed_at && volumes.get(completed_at.slice(0, 10))
    if (!completed || status !== 'completed') continue
    completed.completed += 1
    if (signed_file_url) completed.signedPdf += 1
  }
  return [...volumes.values()]
}

export type CohortMode = 'weekly' | 'monthly'

export interface Cohort {
  cohort: string
  total: number
  /** How many of them were completed so many weeks or months later, in whole percent. */
  periods: number[]
}

const month = new Intl.DateTimeFormat('en-US', { month: 'short' })

function cohortWindow(mode: CohortMode, back: number, now: Date) {
  if (mode === 'monthly') {
    const start = new Date(now.getFullYear(), now.getMonth() - back, 1)
    const end = new Date(start.getFullYear(), start.getMonth() + 1, 1)
    const year = String(start.getFullYear()).slice(-2)
    return { start, end, label: `${month.format(start)} ${year}` }
  }
  // By the calendar, so that a change of the clocks moves no midnight.
  const day = now.getDate() - 7 * back - now.getDay()
  const start = new Date(now.getFullYear(), now.getMonth(), day)
  const end = new Date(now.getFullYear(), now.getMonth(), day + 7)
  return { start, end, label: `W${Math.ceil(start.getDate() / 7)} · ${writeShortDate(start)}` }
}

/** Agreements by the week or month in which they were made, with how soon they were completed. */
export function buildCohorts(
  agreements: readonly Dated[],
  mode: CohortMode,
  now = new Date(),
): Cohort[] {
  const count = mode === 'weekly' ? 8 : 6
  const length = (mode === 'weekly' ? 7 : 30) * dayLength
  const sent = agreements
    .filter(({ status }) => status !== 'draft')
    .map(({ status, created_at, completed_at }) => ({
      created: Date.parse(created_at),
      completed: status === 'completed' && completed_at ? Date.parse(completed_at) : Infinity,
    }))
  return Array.from({ length: count }, (_, d) => {
    const { start, end, label } = cohortWindow(mode, count - 1 - d, now)
    const own = sent.filter(({ created }) => created >= start.getTime() && created < end.getTime())
    const periods = Array.from({ length: own.length > 0 ? Math.min(6, count - d) : 0 }, (_, k) => {
      const end = start.getTime() + (k + 1) * length
      return Math.round((own.filter(({ completed }) => completed <= end).length / own.length) * 100)
    })
    return { cohort: label, total: own.length, periods }
  })
}

export type SendVolume = {
  label: string
  sent: number
  completed: number
}

/** The days of a series in at most a dozen groups of equal length, each named by its first day. */
export function sendVolume(volume: readonly DailyVolume[]): SendVolume[] {
  const length = [1, 7, 30].find((days) => volume.length / days <= 13) ?? 92
  return Array.from({ length: Math.ceil(volume.length / length) }, (_, i) => {
    const group = volume.slice(i * length, (i + 1) * length)
    return {
      label: group[0]?.date.slice(5) ?? '',
      sent: sum(group.map(({ sent }) => sent)),
      completed: sum(group.map(({ completed }) => completed)),
    }
  })
}
