import { readFinanceSettings } from '#lib/ledger/financeSettings.ts'
import { isObject, readObject } from '#lib/read.ts'
import { asService } from '../clients.ts'
import { dataOf } from '../dataOf.ts'
import type { FunctionHost } from '../host.ts'
import { outgoingFetch } from '../outgoing/outgoingFetch.ts'
import { Refusal } from '../reply.ts'

/** More than anyone trades in; the company's own currencies are always among them. */
const mostRates = 30
/** Names the service in the stored rates. */
const source = 'daily'

const unavailable = () => new Refusal(502, 'provider_unavailable', 'FX provider unavailable')

/** Reads the day's rates against a company's currency and keeps them. Answers how many there were. */
export async function fetchExchangeRates(host: FunctionHost, companyId: string): Promise<number> {
  const db = asService(host)
  const company = dataOf(
    await db
      .from('ledgra_companies')
      .select('base_currency, settings')
      .eq('id', companyId)
      .maybeSingle(),
  )
  if (!company) return 0

  const { enabled_currencies } = readFinanceSettings(company.settings, 'fx')
  return fetchRatesOf(host, company.base_currency, enabled_currencies)
}

/** Reads the day's rates against a currency, those that are named before others. */
export async function fetchRatesOf(
  host: FunctionHost,
  base: string,
  enabled: readonly string[],
): Promise<number> {
  const server = host.env('EXCHANGE_RATE_SERVER') || 'https://open.er-api.com'
  const response = await outgoingFetch(host, `${server}/v6/latest/${base}`, {
    timeLimit: 15_000,
    sizeLimit: 200_000,
  }).catch(() => undefined)
  if (!response?.ok) throw unavailable()
  const body: unknown = await response.json().catch(() => undefined)
  const answered = readObject(body).rates
  if (!isObject(answered)) throw unavailable()

  const isFirst = (code: string) => (enabled.includes(code) ? 0 : 1)
  const rates = Object.entries(answered)
    .filter(([code, rate]) => /^[A-Z]{3}$/.test(code) && code !== base && Number(rate) > 0)
    .sort(([a], [b]) => isFirst(a) - isFirst(b))
    .slice(0, mostRates)
  dataOf(
    await asService(host).rpc('ledgra_store_fx_rates', {
      p_base_currency: base,
      p_source: source,
      p_rates: Object.fromEntries(rates) as Record<string, number>,
    }),
  )
  return rates.length
}
