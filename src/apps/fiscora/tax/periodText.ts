import { format, parseISO } from 'date-fns'
import type { Day } from '#lib/day.ts'

export const shortDay = (day: Day): string => format(parseISO(day), 'MMM d')

/** "Jan 1 → Mar 31, 2025" */
export const periodText = (start: Day, end: Day): string =>
  `${shortDay(start)} → ${format(parseISO(end), 'MMM d, yyyy')}`
