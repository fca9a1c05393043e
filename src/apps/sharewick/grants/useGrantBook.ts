import { computeGrantBudgetUsage, fiscalYearOf } from '#lib/grants/budget.ts'
import { withTerms } from '#lib/notes/grantTerms.ts'
import { rememberLast } from '#lib/rememberLast.ts'
import { useEquity } from '../frame/EquityProvider.tsx'
import { todayIsoDate } from '../frame/format/useRegionFormatters.ts'
import { type OptionGrant, useGrants } from '../records/grants.ts'
import { useCefConfig } from './useCefConfig.ts'

/** A stored grant with the terms of its notes, so that conditions count wherever vesting does. */
export type TermedGrant = ReturnType<typeof withTerms<OptionGrant>>

const readTerms = rememberLast((grants: OptionGrant[]) => grants.map(withTerms))
const usageOf = rememberLast(computeGrantBudgetUsage)

/** The company's grants, and what they leave of the pool and of this year's budget. */
export function useGrantBook() {
  const { company, companyId } = useEquity()
  const { grants: stored, query } = useGrants(companyId)
  const { cef: policy } = useCefConfig(companyId)
  const today = todayIsoDate()
  const grants = readTerms(stored)
  const year = fiscalYearOf(today, policy.fiscalYearStartMonth)
  const usage = usageOf(company, grants, policy, year)
  return { grants, usage, policy, today, query }
}
