import { useMemo } from 'react'
import { bookedDigits } from '#lib/currency.ts'
import { computeGrantFairValue, type FairValueAssumptions } from '#lib/grants/fairValue.ts'
import { isClosed } from '#lib/grants/grant.ts'
import {
  assumptionsFor,
  buildRecognizedExpense,
  isExpensed,
} from '#lib/grants/recognizedExpense.ts'
import { withTerms } from '#lib/notes/grantNotes.ts'
import { roundTo, sum } from '#lib/number.ts'
import { useEquity } from '../frame/EquityProvider.tsx'
import { useGrants } from '../records/grants.ts'

/** What the company's grants are worth, and what they cost month by month. */
export function useExpense(companyId: string, assumptions: FairValueAssumptions) {
  const { settings } = useEquity()
  const digits = bookedDigits(settings.currency)
  const { query } = useGrants(companyId)
  const expense = useMemo(() => {
    const grants = query.data?.filter(isExpensed).map(withTerms)
    if (!grants) return undefined
    const valued = grants
      .filter((grant) => !isClosed(grant) || grant.termination_date)
      .map((grant) => {
        const value = computeGrantFairValue(grant, assumptionsFor(grant, assumptions))
        const totalFairValue = roundTo(value.totalFairValue, digits)
        return { grant, value: { ...value, totalFairValue } }
      })
    return {
      grants,
      valued,
      total: roundTo(sum(valued.map(({ value }) => value.totalFairValue)), 2),
      schedule: buildRecognizedExpense(grants, assumptions, digits),
    }
  }, [query.data, assumptions, digits])
  return { expense, query }
}

export type Expense = NonNullable<ReturnType<typeof useExpense>['expense']>
