import { useMemo } from 'react'
import { localToday } from '#lib/day.ts'
import { poolSize } from '#lib/equity/fullyDiluted.ts'
import { buildComplianceAlerts } from '#lib/grants/complianceAlerts.ts'
import { buildComplianceChecklist } from '#lib/grants/complianceChecklist.ts'
import { withTerms } from '#lib/notes/grantNotes.ts'
import { useEquity } from '../frame/EquityProvider.tsx'
import { joinQueries } from '../parts/joinQueries.ts'
import { useGrants } from '../records/grants.ts'
import { useRounds } from '../records/rounds.ts'
import { useShareClasses } from '../records/shareClasses.ts'
import { useShareholders } from '../records/shareholders.ts'
import { useValuations } from '../records/valuations.ts'

/** What needs attention, worked out anew whenever the records change. */
export function useCompliance() {
  const { company, companyId, format } = useEquity()
  const { formatNumber, formatDate } = format
  // A warning that rests on half of the records would come and go.
  const { data: lists, ...state } = joinQueries([
    useValuations(companyId).query,
    useGrants(companyId).query,
    useRounds(companyId).query,
    useShareholders(companyId).query,
    useShareClasses(companyId).query,
  ])
  const [valuations, grants, rounds, shareholders, shareClasses] = lists ?? []
  const today = localToday()

  const data = useMemo(() => {
    if (!valuations || !grants || !rounds || !shareholders || !shareClasses) return undefined
    const records = { valuations, grants: grants.map(withTerms), rounds, shareholders, company }
    const optionPoolSize = poolSize(shareClasses, company.option_pool_authorized)
    return {
      alerts: buildComplianceAlerts({ ...records, optionPoolSize }, today, {
        count: formatNumber,
        day: formatDate,
      }),
      checks: buildComplianceChecklist(records, today, formatNumber),
    }
  }, [
    valuations,
    grants,
    rounds,
    shareholders,
    shareClasses,
    company,
    today,
    formatNumber,
    formatDate,
  ])

  return { ...state, data }
}
