import { addDays, addMonths, type Day, daysBetween } from '#lib/day.ts'
import type { DateBucket } from './chartConfig.ts'

const two = (number: number) => String(number).padStart(2, '0')
const dayLength = 86_400_000

/** The ISO week of a calendar day. Its year is the one in which the week's Thursday lies. */
function weekKey(date: Date): string {
  const thursday = new Date(Date.UTC(date.getFullYear(), date.getMonth(), date.getDate()))
  thursday.setUTCDate(thursday.getUTCDate() + 4 - (thursday.getUTCDay() || 7))
  const year = thursday.getUTCFullYear()
  const days = (thursday.getTime() - Date.UTC(year, 0, 1)) / dayLength
  return `${year}-W${two(Math.ceil((days + 1) / 7))}`
}

/** The part of the calendar in which a date lies by the clock on the wall. Sorted as texts, keys follow time. */
export function dateBucketKey(date: Date, bucket: string): string {
  const year = String(date.getFullYear()).padStart(4, '0')
  const month = date.getMonth() + 1
  switch (bucket) {
    case 'day':
      return `${year}-${two(month)}-${two(date.getDate())}`
    case 'week':
      return weekKey(date)
    case 'month':
      return `${year}-${two(month)}`
    case 'quarter':
      return `${year}-Q${Math.ceil(month / 3)}`
    case 'year':
      return year
    default:
      return String(date)
  }
}

/** Every part of the calendar from one day to another, those without anything in them included. */
export function bucketsBetween(first: Day, last: Day, bucket: string): string[] {
  const keys = new Set<string>()
  const isFine = bucket === 'day' || bucket === 'week'
  const step = bucket === 'day' ? 1 : 7
  // More could not be drawn.
  for (let day = first; day <= last && keys.size < 500; ) {
    keys.add(bucketOfDay(day, bucket))
    day = isFine ? addDays(day, step) : addMonths(`${day.slice(0, 7)}-01`, 1)
  }
  return [...keys.add(bucketOfDay(last, bucket))]
}

export function bucketOfDay(day: Day, bucket: string): string {
  const [year, month, date] = day.split('-').map(Number) as [number, number, number]
  return dateBucketKey(new Date(year, month - 1, date), bucket)
}

/** The widest bucket that still gives each of the first few up to some thirty points. */
const reach: [days: number, bucket: DateBucket][] = [
  [31, 'day'],
  [180, 'week'],
  [1100, 'month'],
  [3000, 'quarter'],
]

/** The bucket that suits the time which the days span. */
export function chooseBucket(days: Iterable<Day>): DateBucket {
  let first: Day | undefined
  let last: Day | undefined
  for (const day of days) {
    if (first === undefined || day < first) first = day
    if (last === undefined || day > last) last = day
  }
  if (first === undefined || last === undefined) return 'month'
  const span = daysBetween(first, last)
  return reach.find(([days]) => span <= days)?.[1] ?? 'year'
}
