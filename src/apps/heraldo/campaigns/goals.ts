/*
 * Names the metrics that a goal can have and condenses a list of goals into short sentences. Goals
 * are counted by status, deadline and progress; each count above zero adds a sentence, and a
 * single fallback stands in when none does.
 */
import { plural } from '#lib/text.ts'

export const goalMetrics: Record<string, { label: string; unit: string }> = {
  open_rate: { label: 'Open rate', unit: 'percent' },
  click_rate: { label: 'Click rate', unit: 'percent' },
  unsubscribe_rate: { label: 'Unsubscribe rate', unit: 'percent' },
  new_subscribers: { label: 'New subscribers', unit: 'people' },
  replies: { label: 'Replies', unit: 'replies' },
}

interface Goal {
  status: string
  deadline: string | null
  target_value: number
  current_value: number
}

/** What the goals as a whole have to say, the most telling first. */
export function goalInsights(goals: readonly Goal[], today: string): string[] {
  if (goals.length === 0) {
    return ['💡 Set campaign goals to track performance against measurable targets.']
  }
  const count = (holds: (goal: Goal) => boolean) => goals.filter(holds).length
  const achieved = count(({ status }) => status === 'achieved')
  const missed = count(({ status }) => status === 'missed')
  const open = goals.filter(({ status }) => status === 'in_progress')
  // Dates are compared as text, which needs both in the same year-first form, such as
  // "2027-01-31". A deadline of today isn't late yet, and a goal without one never is.
  const late = open.filter(({ deadline }) => deadline && deadline < today).length
  // The check for a target above zero comes first and prevents a division by zero. 24 of 100
  // counts as slow, 25 doesn't. A goal can be late and slow at once.
  const slow = open.filter(
    (goal) => goal.target_value > 0 && goal.current_value / goal.target_value < 0.25,
  ).length
  // The share is of all goals, open ones included: 1 achieved of 3 gives 33. The return above
  // keeps the divisor from being 0.
  const rate = Math.round((achieved / goals.length) * 100)
  const insights = [
    achieved > 0 &&
      `🏆 ${rate}% goal achievement rate — ${achieved} of ${goals.length} goals reached.`,
    missed > 0 && `⚠️ ${plural(missed, 'goal')} missed — review targets for calibration.`,
    late > 0 && `🔴 ${plural(late, 'goal')} past deadline — mark as achieved or missed.`,
    slow > 0 && `📊 ${plural(slow, 'goal')} below 25% progress — may need strategy adjustments.`,
  ].filter((insight) => insight !== false)
  return insights.length ? insights : ['✅ All goals are on track with healthy progress.']
}
