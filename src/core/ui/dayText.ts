import { type Day, readDay } from '#lib/day.ts'
import { pageWriters } from './notation.ts'

export { writeDate, writeDay, writeMoment, writeShortDay as writeAxisDay } from './notation.ts'

const months = ['jan', 'feb', 'mar', 'apr', 'may', 'jun', 'jul', 'aug', 'sep', 'oct', 'nov', 'dec']

const fullYear = (year: string) =>
  year.length === 2 ? (Number(year) < 70 ? '20' : '19') + year : year

function build(year: string, month: number | string, date: string): Day | undefined {
  const two = (part: number | string) => String(part).padStart(2, '0')
  return readDay(`${fullYear(year)}-${two(month)}-${two(date)}`)
}

/** Reads a day as people type it: "2027-05-04", "4 May 2027", "May 4, 27", "4.5.2027", "5/4/2027", "040527". */
export function parseDay(text: string, monthFirst = pageWriters().isMonthFirst): Day | undefined {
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
