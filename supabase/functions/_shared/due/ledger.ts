import { readObject, readText } from '#lib/read.ts'
import { asService } from '../clients.ts'
import { dataOf } from '../dataOf.ts'
import { fetchExchangeRates } from '../finance/exchangeRates.ts'
import type { DueHandlers } from './handlers.ts'

export const ledgerHandlers: DueHandlers = {
  'fiscora-recurring-journal': async (payload, host) => {
    const p_id = readText(readObject(payload).schedule_id, '')
    dataOf(await asService(host).rpc('ledgra_run_due_journal', { p_id }))
  },
  'fiscora-exchange-rates': async (payload, host) => {
    await fetchExchangeRates(host, readText(readObject(payload).company_id, ''))
  },
}
