/*
 * Offers the periods to choose from and finds where one begins, by the number in its own value:
 * "7d" gives the day six days ago, "all" gives undefined.
 */
import { addDays, type Day, localToday } from '#lib/day.ts'

export const periods = [
  { value: '7d', label: '7 days' },
  { value: '30d', label: '30 days' },
  { value: '90d', label: '90 days' },
  { value: 'all', label: 'All time' },
] as const
export type Period = (typeof periods)[number]['value']

/** The first day of a period, today included. */
export const beginOf = (period: Period): Day | undefined =>
  period === 'all' ? undefined : addDays(localToday(), 1 - Number.parseInt(period, 10))
