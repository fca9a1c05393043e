import { type Day, daysBetween } from '../day.ts'

/** Whole calendar days until something ends: 0 on its day, and fewer afterwards. */
export const daysLeft = (end: Day | null, today: Day): number | undefined =>
  end ? daysBetween(today, end) : undefined

/** "(12d)" while it holds, and what is said once its day has come. */
export const leftText = (days: number | undefined, over: string): string =>
  days === undefined ? '' : days > 0 ? ` (${days}d)` : ` ${over}`
