import type { Day } from './day.ts'
import { type Notation, numberLocales, usualNotation, writeDayAs } from './notation.ts'

let current: Notation = { ...usualNotation, date_format: 'MMM d, yyyy' }

/**
 * How the workspace writes that this page shows, for the cells of its tables and the like. The server works for many
 * at once: there it stays as it begins.
 */
export const pageNotation = (): Notation => current
export const setPageNotation = (notation: Notation) => {
  current = notation
}

export const writePageDay = (day: Day): string => writeDayAs(day, current.date_format)

/** A writer of figures that follows the page. Made once for each way of writing, which costs more than using it. */
export function pageFigures(options: Intl.NumberFormatOptions): (value: number) => string {
  const known = new Map<string, Intl.NumberFormat>()
  return (value) => {
    const locale = numberLocales[current.number_format]
    const format = known.get(locale) ?? new Intl.NumberFormat(locale, options)
    known.set(locale, format)
    return format.format(value)
  }
}
