import { type Day, localToday } from '#lib/day.ts'
import { valuationOn } from '#lib/grants/fairValue.ts'
import { useEquity } from '../frame/EquityProvider.tsx'
import { useValuations } from '../records/valuations.ts'

/** Why a new grant's form proposes no price although there is a valuation; today without a day. */
export function useExpiredValuation(day: Day | undefined): string | undefined {
  const { companyId, format } = useEquity()
  const { valuations } = useValuations(companyId)
  const on = day || localToday()
  const valuation = valuationOn(valuations, on)
  if (!valuation?.expiry_date || valuation.expiry_date > on) return undefined
  return `The valuation of ${format.formatDate(valuation.valuation_date)} ran out on ${format.formatDate(valuation.expiry_date)}.`
}
