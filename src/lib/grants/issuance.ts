import { addDays, type Day, readDay } from '#lib/day.ts'
import { roundTo, sum, toNumber } from '#lib/number.ts'
import { valueAtGrant } from './fairValue.ts'
import { type Grant, grantTypeOf, isClosed, optionTypes, wholeNumber } from './grant.ts'
import { type IssuanceProfile, issuanceProfiles } from './issuanceProfiles.ts'

/** The region's profile. Its thresholds are left out for a company that counts in another currency. */
export function issuanceProfileFor(
  region: keyof typeof issuanceProfiles,
  currency: string,
): IssuanceProfile {
  const profile: IssuanceProfile = issuanceProfiles[region]
  return profile.currency === currency
    ? profile
    : { ...profile, reviewPoint: undefined, planningMarker: undefined }
}

/** Options are issued at their strike price, awards of shares at what a share was worth. */
export function grantIssuancePerShareValue(grant: Grant): number {
  const strike = optionTypes.includes(grantTypeOf(grant)) ? toNumber(grant.strike_price) : 0
  return strike || valueAtGrant(grant)
}

export const grantIssuanceValue = (grant: Grant): number =>
  roundTo(grantIssuancePerShareValue(grant) * wholeNumber(grant.shares_granted), 2)

export interface IssuanceContributor<G extends Grant = Grant> {
  grant: G
  perShareValue: number
  totalValue: number
  inWindow: boolean
}

const percentage = (value: number, of: number | undefined) =>
  of && of > 0 ? (value / of) * 100 : undefined

const sumValues = (contributors: { totalValue: number }[]) =>
  roundTo(sum(contributors.map(({ totalValue }) => totalValue)), 2)

function statusOf(value: number, { reviewPoint, planningMarker }: IssuanceProfile) {
  if (planningMarker && value >= planningMarker) return 'crossed'
  if (reviewPoint && value >= reviewPoint) return 'review'
  return planningMarker ? 'ok' : 'tracking'
}

/** The value issued in the 365 days up to today, against the region's thresholds. */
export function computeIssuanceWindow<G extends Grant>(
  grants: G[],
  region: IssuanceProfile,
  today: Day,
) {
  const windowStart = addDays(today, -365)
  const contributors: IssuanceContributor<G>[] = []
  let excludedCount = 0
  for (const grant of grants) {
    const date = readDay(grant.grant_date)
    if (!date) excludedCount += 1
    else if (!isClosed(grant) && grant.status.toLowerCase() !== 'terminated') {
      contributors.push({
        grant,
        perShareValue: grantIssuancePerShareValue(grant),
        totalValue: grantIssuanceValue(grant),
        inWindow: date >= windowStart && date <= today,
      })
    }
  }
  contributors.sort((a, b) => (b.grant.grant_date ?? '').localeCompare(a.grant.grant_date ?? ''))
  const totalValue = sumValues(contributors.filter(({ inWindow }) => inWindow))
  return {
    windowStart,
    windowEnd: today,
    region,
    totalValue,
    pctOfMarker: percentage(totalValue, region.planningMarker),
    pctOfReviewPoint: percentage(totalValue, region.reviewPoint),
    status: statusOf(totalValue, region),
    contributors,
    excludedCount,
  }
}

export type IssuanceWindow = ReturnType<typeof computeIssuanceWindow>

/** How long the company can go on granting as in the last 90 days. */
export function projectIssuanceBurn(window: IssuanceWindow) {
  const from = addDays(window.windowEnd, -90)
  const recent = sumValues(
    window.contributors.filter(
      ({ grant, inWindow }) => inWindow && (readDay(grant.grant_date) ?? '') >= from,
    ),
  )
  const { reviewPoint, planningMarker } = window.region
  const headroom = (threshold: number | undefined) =>
    threshold ? Math.max(0, threshold - window.totalValue) : undefined
  const daysUntil = (room: number | undefined) =>
    room === undefined || recent <= 0 ? undefined : Math.floor((room * 90) / recent)
  const toReviewPoint = headroom(reviewPoint)
  const toPlanningMarker = headroom(planningMarker)
  return {
    toReviewPoint,
    toPlanningMarker,
    monthlyBurnLast90Days: roundTo(recent / 3, 2),
    daysUntilReviewAtCurrentBurn: daysUntil(toReviewPoint),
    daysUntilMarkerAtCurrentBurn: daysUntil(toPlanningMarker),
  }
}
