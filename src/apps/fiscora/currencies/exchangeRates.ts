import { useQuery } from '@tanstack/react-query'
import { type Row, supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { callDatabase, callFunction } from '#core/data/functions.ts'
import { tableQuery } from '#core/data/queries.ts'
import { defineRecords } from '#core/data/records.ts'
import { write } from '#core/data/write.ts'
import type { Day } from '#lib/day.ts'

export type ExchangeRate = Row<'ledgra_fx_rates'>

/** Nobody values by a rate further back. */
const listedRates = 500

/** The service's rates, which are everyone's, and the company's own among them. */
const ratesOf = (companyId: string | null | undefined) =>
  tableQuery<ExchangeRate[]>({
    key: ['fiscora-fx-rates', companyId ?? null],
    tables: ['ledgra_fx_rates', 'ledgra_companies'],
    enabled: Boolean(companyId),
    read: async (signal) => {
      const company = dataOf(
        await supabase
          .from('ledgra_companies')
          .select('base_currency')
          .eq('id', companyId!)
          .abortSignal(signal)
          .single(),
      )
      return (
        dataOf(
          await supabase
            .from('ledgra_fx_rates')
            .select()
            .or(
              `company_id.eq.${companyId},and(company_id.is.null,base_currency.eq.${company!.base_currency})`,
            )
            .order('rate_date', { ascending: false })
            .order('quote_currency')
            .order('id')
            .limit(listedRates)
            .abortSignal(signal),
        ) ?? []
      )
    },
  })

const ownRates = defineRecords({
  table: 'ledgra_fx_rates',
  key: 'fiscora-own-fx-rates',
  scope: 'company_id',
  order: [['rate_date', 'desc']],
  messages: { added: 'Saved', updated: 'Saved', removed: 'Deleted' },
})

export const exchangeRates = {
  scope: ownRates.scope,
  add: ownRates.add,
  update: ownRates.update,
  remove: ownRates.remove,
  useList: (companyId: string | null | undefined) => {
    const query = useQuery(ratesOf(companyId))
    return { rows: query.data ?? [], isLoading: query.isLoading, query }
  },
}

/** Units of a currency for one of the company's on a day, or null where no rate is known. */
export const findExchangeRate = (
  companyId: string,
  currency: string,
  date: Day,
): Promise<number | null> =>
  callDatabase('ledgra_exchange_rate', {
    p_company_id: companyId,
    p_currency: currency,
    p_date: date,
  })

/** Has the server read the day's rates from the service. */
export const fetchLatestFxRates = (companyId: string) =>
  write({
    run: () => callFunction('fiscora-exchange-rates', { company_id: companyId }),
    changes: ['ledgra_fx_rates'],
    success: ({ count }) => `${count} exchange rates updated`,
  })
