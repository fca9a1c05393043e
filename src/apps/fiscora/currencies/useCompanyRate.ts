import { useQuery } from '@tanstack/react-query'
import { tableQuery } from '#core/data/queries.ts'
import type { Day } from '#lib/day.ts'
import { useCompanyContext } from '../frame/FinanceAppState.tsx'
import { useFinanceFormats } from '../frame/formats.ts'
import { findExchangeRate } from './exchangeRates.ts'

/** The company's rate for another currency on a day: null where it has none, undefined until it is read. */
export function useCompanyRate(currency: string, day: Day | null): number | null | undefined {
  const { companyId } = useCompanyContext()
  const { currency: own } = useFinanceFormats()
  return useQuery(
    tableQuery({
      key: ['fiscora-exchange-rate', companyId, currency, day],
      tables: ['ledgra_fx_rates', 'ledgra_companies'],
      enabled: Boolean(companyId && day) && currency !== own,
      read: () => findExchangeRate(companyId!, currency, day!),
    }),
  ).data
}
