/**
 * Finds planned sends that lie too close together and sums up a plan in figures. The summary keeps
 * the scheduled plans and runs the same clash check on them, so both rest on one rule.
 */
interface Plan {
  id: string
  status: string
  channel: string
  scheduled_at: string
}

/**
 * In milliseconds, as Date.parse counts; a gap of exactly two hours is no clash.
 */
const tooClose = 2 * 3_600_000

/** Each plan with why it clashes: another one of its channel less than two hours away. */
export const withConflicts = <P extends Plan>(plans: readonly P[]) =>
  plans.map((plan) => {
    // Other plans count just while scheduled, but the plan itself may have any status.
    const others = plans.filter(
      (other) =>
        other.id !== plan.id &&
        other.status === 'scheduled' &&
        other.channel === plan.channel &&
        Math.abs(Date.parse(other.scheduled_at) - Date.parse(plan.scheduled_at)) < tooClose,
    ).length
    return {
      ...plan,
      conflict:
        others > 0 ? `Overlaps with ${others} other ${plan.channel} send(s) within 2 hours` : null,
    }
  })

/** The plan in a few figures. */
export function planSummary(
  plans: readonly (Plan & { audience_size: number })[],
  now = Date.now(),
) {
  // Conflicts count plans, not pairs, so two sends that clash give 2. The audience is summed over
  // plans of every status.
  const scheduled = plans.filter(({ status }) => status === 'scheduled')
  return {
    total: plans.length,
    upcoming: scheduled.filter(({ scheduled_at }) => Date.parse(scheduled_at) > now).length,
    conflicts: withConflicts(scheduled).filter(({ conflict }) => conflict).length,
    totalAudience: plans.reduce((sum, { audience_size }) => sum + audience_size, 0),
  }
}
