import { addDays, type Day } from '../day.ts'

/** The whole month before the one of a day, which is what returns and revaluations are mostly for. */
export function previousMonth(today: Day): { period_start: Day; period_end: Day } {
  const period_end = addDays(`${today.slice(0, 8)}01`, -1)
  return { period_start: `${period_end.slice(0, 8)}01`, period_end }
}
