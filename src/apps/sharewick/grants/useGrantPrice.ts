import { type Day, localToday } from '#lib/day.ts'
import { valueForNewGrant } from '#lib/grants/fairValue.ts'
import { numberText } from '#lib/number.ts'
import { useEquity } from '../frame/EquityProvider.tsx'
import { useValuations } from '../records/valuations.ts'

/** What a new grant's form proposes: the latest valuation, as value and as price; today without a day. */
export function useGrantPrice(day: Day | undefined) {
  const { valuations } = useValuations(useEquity().companyId)
  const price = numberText(valueForNewGrant(valuations, day || localToday()))
  return { grantDateFmv: price, strikePrice: price }
}
