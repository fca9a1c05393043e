import { clamp, splitWhole, sum } from '#lib/number.ts'
import { wholeNumber } from './grant.ts'
import type { GrantingRole } from './grantingRoles.ts'

export interface CohortMember {
  id: string
  name: string
  email: string
  bandId: string
  /** Points by criterion. */
  scores: Record<string, number>
  /** Units of this person's own instead of those of band and score. */
  weightOverride?: number
  /** The most options this person may receive. */
  cap?: number
}

export interface ScoringCriterion {
  id: string
  label: string
  description: string
  max: number
}

/** The points add up to 100, so a score reads as a percentage. */
export const cohortCriteria: ScoringCriterion[] = [
  {
    id: 'results',
    label: 'Results',
    description: 'What was delivered, and how far it carried.',
    max: 40,
  },
  { id: 'scope', label: 'Scope', description: 'How much depends on this person.', max: 25 },
  { id: 'team', label: 'Team', description: 'How much better others work with them.', max: 20 },
  { id: 'outlook', label: 'Outlook', description: 'What is expected of them next year.', max: 15 },
]

const isAbove0 = (value: number | undefined): value is number =>
  value !== undefined && Number.isFinite(value) && value > 0

export const cohortScore = (scores: CohortMember['scores'], criteria: ScoringCriterion[]): number =>
  sum(criteria.map(({ id, max }) => clamp(scores[id] || 0, 0, max)))

export const maxCohortScore = (criteria: ScoringCriterion[]): number =>
  sum(criteria.map(({ max }) => max))

/** A full score in a band of weight 1 is 100 units. */
export const bandUnits = (score: number, maxScore: number, band: GrantingRole): number =>
  maxScore > 0 ? (score / maxScore) * 100 * band.weight : 0

export function scoreColour(fraction: number): string {
  if (fraction >= 0.7) return 'var(--success)'
  return fraction >= 0.4 ? 'var(--warning)' : 'var(--destructive)'
}

export function memberUnits(
  member: CohortMember,
  criteria: ScoringCriterion[],
  bands: GrantingRole[],
): { band?: GrantingRole; score: number; units: number; overridden: boolean } {
  const band = bands.find(({ id }) => id === member.bandId)
  const score = cohortScore(member.scores, criteria)
  if (isAbove0(member.weightOverride)) {
    return { band, score, units: member.weightOverride, overridden: true }
  }
  const units = band ? bandUnits(score, maxCohortScore(criteria), band) : 0
  return { band, score, units, overridden: false }
}

/** Splits the whole budget. Of two equal remainders the larger weight comes first, then the earlier one. */
export function apportionLargestRemainder(weights: number[], budget: number): number[] {
  const order = weights
    .map((weight, i) => ({ weight: isAbove0(weight) ? weight : 0, i }))
    .sort((a, b) => b.weight - a.weight)
  const parts = splitWhole(
    wholeNumber(budget),
    order.map(({ weight }) => weight),
  )
  const result = weights.map(() => 0)
  order.forEach(({ i }, place) => {
    result[i] = parts[place] ?? 0
  })
  return result
}

/** What a cap trims goes back to the reserve, not to the others. */
export function allocateCohort(
  members: CohortMember[],
  budget: number,
  criteria: ScoringCriterion[],
  bands: GrantingRole[],
  fullyDilutedBase: number,
) {
  const weighed = members.map((member) => ({ member, ...memberUnits(member, criteria, bands) }))
  const totalUnits = sum(weighed.map(({ units }) => units))
  const maxScore = maxCohortScore(criteria)
  const proposed = apportionLargestRemainder(
    weighed.map(({ units }) => units),
    budget,
  )
  const allocated = weighed.map(({ member, band, score, units, overridden }, i) => {
    const proposedOptions = proposed[i] ?? 0
    const capped = member.cap !== undefined && Number.isFinite(member.cap) && member.cap >= 0
    const options = capped
      ? Math.min(proposedOptions, Math.floor(member.cap ?? 0))
      : proposedOptions
    return {
      id: member.id,
      name: member.name,
      email: member.email,
      bandId: member.bandId,
      band,
      score,
      scoreFraction: maxScore > 0 ? Math.min(1, score / maxScore) : 0,
      weightedUnits: units,
      weightOverridden: overridden,
      shareOfUnits: totalUnits > 0 ? units / totalUnits : 0,
      proposedOptions,
      options,
      cappedResidue: proposedOptions - options,
      pctOfFdBase: fullyDilutedBase > 0 ? (options / fullyDilutedBase) * 100 : undefined,
    }
  })
  return {
    members: allocated,
    budget: wholeNumber(budget),
    totalUnits,
    totalAllocated: sum(allocated.map(({ options }) => options)),
    totalCappedResidue: sum(allocated.map(({ cappedResidue }) => cappedResidue)),
  }
}

export type CohortAllocation = ReturnType<typeof allocateCohort>
