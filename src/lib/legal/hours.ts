import { exactSum, roundTo, sum } from '../number.ts'
import { readHours, writeClock } from '../projects/hours.ts'
import { worthByLine } from '../projects/worthByLine.ts'

/** One recorded piece of work on a matter. */
export interface LegalTimeEntry {
  id: string
  matter_id: string
  matter: string
  user_id: string | null
  /** Year-month-day. */
  date: string
  description: string
  /** With parts of minutes, as the books count hundredths of an hour. */
  duration_minutes: number
  billable: boolean
  rate: number
  billed: boolean
  /** The line that bills it. */
  invoice_line_id?: string | null
}

/** What an entry is worth; nothing where nobody is charged for it. */
export const worthOf = ({ billable, duration_minutes, rate }: LegalTimeEntry): number =>
  billable ? roundTo((duration_minutes / 60) * rate, 6) : 0

/** What entries come to on an invoice. Those that have none yet get a line each. */
export const worthOfAll = (entries: readonly LegalTimeEntry[], currency: string): number =>
  worthByLine(entries, currency, worthOf, ({ id, billed, invoice_line_id }) =>
    billed ? invoice_line_id : id,
  )

const clock = (minutes: number) => writeClock(Math.round(minutes) * 60)

/** "1:30 h" */
export const writeDuration = (minutes: number): string => `${clock(minutes)} h`

/** How long an entry took, as people change it: "1:30". */
export const clockOf = ({ duration_minutes }: LegalTimeEntry): string => clock(duration_minutes)

/** The hours of an entry once somebody went over it. Left as they were shown, they keep their parts of a minute. */
export const hoursAfter = (entry: LegalTimeEntry, typed: string): number | undefined =>
  typed === clockOf(entry) ? roundTo(entry.duration_minutes / 60, 2) : readHours(typed)

interface Sums {
  count: number
  minutes: number
  value: number
}

export interface MatterTime extends Sums {
  id: string
  title: string
  /** The newest of them. */
  entries: LegalTimeEntry[]
}

export interface PracticeTime extends Sums {
  billable_minutes: number
  /** Worth of what no invoice has yet. */
  unbilled: number
  entries: LegalTimeEntry[]
  matters: MatterTime[]
}

const sumsOf = (entries: readonly LegalTimeEntry[]): Sums => ({
  count: entries.length,
  minutes: sum(entries.map(({ duration_minutes }) => duration_minutes)),
  value: exactSum(entries.map(worthOf)),
})

/** By matter and not by its name, since two matters may be called "Lease". Entries come newest first. */
export function groupTime(entries: readonly LegalTimeEntry[]): PracticeTime {
  const byMatter = Map.groupBy(entries, ({ matter_id }) => matter_id)
  return {
    ...sumsOf(entries),
    billable_minutes: sumsOf(entries.filter(({ billable }) => billable)).minutes,
    unbilled: sumsOf(entries.filter(({ billed }) => !billed)).value,
    entries: [...entries],
    matters: [...byMatter].map(([id, own]) => ({
      id,
      title: own[0]?.matter ?? '',
      ...sumsOf(own),
      entries: own.slice(0, 5),
    })),
  }
}
