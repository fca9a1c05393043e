import type { Day } from '#lib/day.ts'

const dayLength = 86_400_000

/** Whole days from the start of a day until a moment; the part of a day that isn't over is left out. */
export const daysSince = (day: Day, now: Date): number =>
  Math.floor((now.getTime() - Date.parse(day)) / dayLength)
