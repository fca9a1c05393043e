import { useCallback } from 'react'
import { estimateExerciseTax } from '#lib/grants/exerciseTax.ts'
import { useEquity } from '../frame/EquityProvider.tsx'
import type { OptionGrant } from '../records/grants.ts'
import type { ExerciseRequest } from './exerciseRequests.ts'

type PricedShares = Pick<ExerciseRequest, 'shares' | 'strike_price_at_request' | 'fmv_at_request'>

/** Estimates what an exercise costs its holder in tax, by the rules of the company's region. */
export function useTaxEstimate() {
  const { region, equity } = useEquity().settings
  return useCallback(
    (request: PricedShares, grant: Pick<OptionGrant, 'grant_type'>) => {
      const estimate = estimateExerciseTax({
        shares: request.shares,
        strikePrice: request.strike_price_at_request,
        fmv: request.fmv_at_request,
        grantType: grant.grant_type ?? 'iso',
        region,
        state: equity.defaultState,
      })
      if (request.fmv_at_request > 0) return estimate
      const missing = 'Nobody has entered what a share is worth, so no gain is counted.'
      return { ...estimate, notes: [missing, ...estimate.notes] }
    },
    [region, equity.defaultState],
  )
}
