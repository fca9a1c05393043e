import { type Day, daysBetween, readDay } from '#lib/day.ts'
import { clamp, sum } from '#lib/number.ts'
import { type Grant, isOutstanding, wholeNumber } from './grant.ts'
import { grantVesting } from './vesting.ts'

export interface JourneyMilestone {
  id: string
  label: string
  achieved: boolean
  date?: Day
  detail?: string
}

export interface EquityLevel {
  level: number
  title: string
  /** 0 to 1 */
  progressToNext: number
}

/** A level begins at its vested share of all granted shares. */
const equityLevels = [
  { at: 0, title: 'Getting started' },
  { at: 0.1, title: 'Taking root' },
  { at: 0.25, title: 'Growing' },
  { at: 0.5, title: 'Established' },
  { at: 0.75, title: 'Nearly there' },
  { at: 1, title: 'Fully vested' },
]

const vestingMilestones = [
  { id: 'quarter_vested', label: '25% vested', at: 0.25 },
  { id: 'half_vested', label: '50% vested', at: 0.5 },
  { id: 'three_quarters_vested', label: '75% vested', at: 0.75 },
  { id: 'fully_vested', label: 'Fully vested', at: 1 },
]

/** The vested part of everything granted, 0 to 1. */
function vestedFraction(active: Grant[], asOf: Day): number {
  const total = sum(active.map((grant) => wholeNumber(grant.shares_granted)))
  const vested = sum(active.map((grant) => grantVesting(grant, asOf).vestedShares))
  return total > 0 ? vested / total : 0
}

const earliest = (days: (Day | undefined)[]): Day | undefined =>
  days.filter((day) => day !== undefined).sort()[0]

export function buildJourneyMilestones(grants: Grant[], asOf: Day): JourneyMilestone[] {
  const active = grants.filter(isOutstanding)
  const fraction = vestedFraction(active, asOf)
  const accepted = earliest(active.map((grant) => readDay(grant.accepted_at)))
  const cliff = earliest(
    active.map((grant) => {
      const { cliffPassed, cliffDate } = grantVesting(grant, asOf)
      return cliffPassed ? cliffDate : undefined
    }),
  )
  const detail = active.length > 0 ? `${Math.round(fraction * 100)}% vested overall` : undefined
  return [
    { id: 'grant_accepted', label: 'Grant accepted', achieved: !!accepted, date: accepted },
    { id: 'cliff_passed', label: 'Cliff passed', achieved: !!cliff, date: cliff },
    ...vestingMilestones.map(({ id, label, at }) => ({
      id,
      label,
      achieved: fraction >= at,
      detail,
    })),
    {
      id: 'first_exercise',
      label: 'First exercise',
      achieved: active.some((grant) => wholeNumber(grant.shares_exercised) > 0),
    },
  ]
}

export function computeEquityLevel(grants: Grant[], asOf: Day): EquityLevel {
  const fraction = vestedFraction(grants.filter(isOutstanding), asOf)
  const index = Math.max(
    0,
    equityLevels.findLastIndex(({ at }) => at <= fraction),
  )
  const { at = 0, title = '' } = equityLevels[index] ?? {}
  const next = equityLevels[index + 1]
  return {
    level: index + 1,
    title,
    progressToNext: next ? clamp((fraction - at) / (next.at - at), 0, 1) : 1,
  }
}

/** "today", "tomorrow", "in 45 days", "in ~3 months" */
export function daysUntilText(today: Day, day: Day): string {
  const days = daysBetween(today, day)
  if (days <= 0) return 'today'
  if (days === 1) return 'tomorrow'
  return days < 60 ? `in ${days} days` : `in ~${Math.round(days / 30)} months`
}
