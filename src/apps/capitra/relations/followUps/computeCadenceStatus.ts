import type { FundraiseInvestor, StageId } from '#lib/fundraising/records.ts'
import { daysSince } from '../daysSince.ts'

export interface StageCadence {
  /** So many days after a contact the next one is best. */
  idealDays: number
  /** After so many it is overdue. */
  maxDays: number
  priority: 'critical' | 'high' | 'medium' | 'low'
}

/** The longest silences are those that a stage bears (`followUpCadenceDays`); the best moment comes at 70 % of them. */
export const stageCadences: Record<StageId, StageCadence> = {
  identified: { idealDays: 10, maxDays: 14, priority: 'low' },
  researched: { idealDays: 7, maxDays: 10, priority: 'low' },
  outreach_sent: { idealDays: 4, maxDays: 5, priority: 'medium' },
  first_meeting: { idealDays: 2, maxDays: 3, priority: 'high' },
  partner_meeting: { idealDays: 3, maxDays: 4, priority: 'high' },
  due_diligence: { idealDays: 5, maxDays: 7, priority: 'high' },
  term_sheet: { idealDays: 1, maxDays: 2, priority: 'critical' },
  committed: { idealDays: 5, maxDays: 7, priority: 'medium' },
  wired: { idealDays: 21, maxDays: 30, priority: 'low' },
}

export type CadenceUrgency = 'overdue' | 'due_today' | 'due_soon' | 'on_track'

export interface CadenceStatus<Investor> {
  investor: Investor
  /** 999 where nobody was ever in touch: a screen says so instead. */
  daysSinceContact: number
  daysOverdue: number
  urgency: CadenceUrgency
  cadence: StageCadence
  /** The larger, the more urgent. */
  score: number
}

const weights: Record<string, number> = { critical: 4, high: 3, medium: 2 }

/** Whether it is time to write again. */
export function computeCadenceStatus<
  Investor extends Pick<FundraiseInvestor, 'stage' | 'lastContactDate'>,
>(
  investor: Investor,
  now = new Date(),
  cadences: Record<string, StageCadence> = stageCadences,
): CadenceStatus<Investor> {
  const { stage, lastContactDate } = investor
  const cadence = cadences[stage] ?? stageCadences.identified
  const days = lastContactDate ? daysSince(lastContactDate, now) : 999
  const daysOverdue = Math.max(0, days - cadence.maxDays)
  const weight = weights[cadence.priority] ?? 1
  return {
    investor,
    daysSinceContact: days,
    daysOverdue,
    urgency: urgencyOf(days, cadence, stage === 'committed' || stage === 'wired'),
    cadence,
    score: daysOverdue * 10 * weight + days * weight,
  }
}

function urgencyOf(
  days: number,
  { idealDays, maxDays }: StageCadence,
  isSettled: boolean,
): CadenceUrgency {
  if (days > maxDays) return 'overdue'
  if (isSettled || days < idealDays) return 'on_track'
  return days === idealDays ? 'due_today' : 'due_soon'
}
