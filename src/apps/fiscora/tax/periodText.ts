import { writeDay, writeShortDay } from '#core/ui/notation.ts'
import type { Day } from '#lib/day.ts'

/** "Jan 1 → Mar 31, 2025" */
export const periodText = (start: Day, end: Day): string =>
  `${writeShortDay(start)} → ${writeDay(end)}`
