import { createContext, use } from 'react'
import { type Day, dayOf, readDay, writeDay } from '#lib/day.ts'

export { writeDay }

/** Whether everything below reads 4/5/2027 as 5 April. Without a word, as the reader's browser does. */
export const MonthFirstContext = createContext<boolean | undefined>(undefined)

/** The day on which every week below begins; 0 is Sunday. */
export const WeekStartContext = createContext(1)

/** The day of a moment, as it was for the reader. */
export const writeDate = (moment: string | number | Date): string =>
  writeDay(dayOf(new Date(moment)))

/** How everything below writes a day in its fields and lists. */
export const DayWriterContext = createContext(writeDay)

/** "4 May", where the year is plain: along an axis. */
export const writeAxisDay = (day: Day): string => writeDay(day).slice(0, -5)

/** "4 May 2027, 2:05 PM", by the reader's own clock; `medium` has the seconds too. */
export function writeMoment(
  moment: string | Date,
  timeStyle: 'short' | 'medium' = 'short',
  write = writeDay,
): string {
  const at = new Date(moment)
  return `${write(dayOf(at))}, ${at.toLocaleTimeString(undefined, { timeStyle })}`
}

/** `writeMoment` with the day as everything around it has it. */
export function useMomentWriter() {
  const write = use(DayWriterContext)
  return (moment: string | Date) => writeMoment(moment, 'short', write)
}

const months = ['jan', 'feb', 'mar', 'apr', 'may', 'jun', 'jul', 'aug', 'sep', 'oct', 'nov', 'dec']

/** Whether the reader's own dates begin with the month, as in 12/31/2027. */
const monthComesFirst = () =>
  new Intl.DateTimeFormat().formatToParts().find(({ type }) => /day|month/.test(type))?.type ===
  'month'

const fullYear = (year: string) =>
  year.length === 2 ? (Number(year) < 70 ? '20' : '19') + year : year

function build(year: string, month: number | string, date: string): Day | undefined {
  const two = (part: number | string) => String(part).padStart(2, '0')
  return readDay(`${fullYear(year)}-${two(month)}-${two(date)}`)
}

/** Reads a day as people type it: "2027-05-04", "4 May 2027", "May 4, 27", "4.5.2027", "5/4/2027", "040527". */
export function parseDay(text: string, monthFirst = monthComesFirst()): Day | undefined {
  const [, ...joined] = /^(\d\d)(\d\d)((?:19|20)?\d\d)$/.exec(text.trim()) ?? []
  if (joined.length > 0) return parseDay(joined.join('/'), monthFirst)
  const parts = text.toLowerCase().match(/\d+|[a-z]{3,}/g) ?? []
  const [a = '', b = '', c = ''] = parts
  if (parts.length !== 3 || parts.some((part) => part.length === 3 && /\d/.test(part))) return
  const word = parts.findIndex((part) => /[a-z]/.test(part))
  if (word >= 0) {
    const month = months.indexOf(parts[word]!.slice(0, 3)) + 1
    const [date = '', year = ''] = parts.filter((_, i) => i !== word)
    return month > 0 ? build(year, month, date) : undefined
  }
  if (a.length === 4) return build(a, b, c)
  // 31/12 can only be read one way, whatever the habit, and with dots the day comes first everywhere.
  const month = monthFirst && !text.includes('.') ? Number(a) <= 12 : Number(b) > 12
  return month ? build(c, a, b) : build(c, b, a)
}
