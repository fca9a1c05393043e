import { localToday } from '#lib/day.ts'
import { poolSize } from '#lib/equity/fullyDiluted.ts'
import { type BudgetCompany, computeGrantBudgetUsage, fiscalYearOf } from '#lib/grants/budget.ts'
import { withTerms } from '#lib/notes/grantNotes.ts'
import { rememberLast } from '#lib/rememberLast.ts'
import { useEquity } from '../frame/EquityProvider.tsx'
import { joinQueries } from '../parts/joinQueries.ts'
import { type OptionGrant, useGrants } from '../records/grants.ts'
import { type ShareClass, useShareClasses } from '../records/shareClasses.ts'
import { useCefConfig } from './useCefConfig.ts'

/** A stored grant with the terms of its notes, so that conditions count wherever vesting does. */
export type TermedGrant = ReturnType<typeof withTerms<OptionGrant>>

const readTerms = rememberLast((grants: OptionGrant[]) => grants.map(withTerms))
const usageOf = rememberLast(computeGrantBudgetUsage)
/** The company with the pool that the cap table shows, which grows with its rounds. */
const withPool = rememberLast((company: BudgetCompany, shareClasses: ShareClass[]) => ({
  ...company,
  option_pool_authorized: poolSize(shareClasses, company.option_pool_authorized),
}))

/** The company's grants, and what they leave of the pool and of this year's budget. */
export function useGrantBook() {
  const { company, companyId } = useEquity()
  const { grants: stored, query } = useGrants(companyId)
  const { shareClasses, query: classesQuery } = useShareClasses(companyId)
  const { cef: policy } = useCefConfig(companyId)
  const today = localToday()
  const grants = readTerms(stored)
  const year = fiscalYearOf(today, policy.fiscalYearStartMonth)
  const usage = usageOf(withPool(company, shareClasses), grants, policy, year, today)
  return { grants, usage, policy, today, query: joinQueries([query, classesQuery]) }
}
