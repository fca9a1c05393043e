import type { VestingPreset } from '#lib/grants/grantingRoles.ts'

/** How a grant vests by time, as it is typed. */
export interface VestingText {
  vestingPeriodMonths: string
  cliffMonths: string
  vestingSchedule: string
}

export const vestingText = ({ months, cliffMonths, schedule }: VestingPreset): VestingText => ({
  vestingPeriodMonths: String(months),
  cliffMonths: String(cliffMonths),
  vestingSchedule: schedule,
})
