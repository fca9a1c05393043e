import type { Day } from '#lib/day.ts'

const dayLength = 86_400_000

/** Whole days until the start of a day; 0 from then on. */
export const daysToClose = (now = new Date(), closesOn: Day = '2026-05-15'): number =>
  Math.max(0, Math.ceil((Date.parse(closesOn) - now.getTime()) / dayLength))

/** A week that has begun counts. */
export const weeksToClose = (now?: Date, closesOn?: Day): number =>
  Math.ceil(daysToClose(now, closesOn) / 7)
