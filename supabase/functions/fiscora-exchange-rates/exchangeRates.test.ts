import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { afterAll, beforeAll, expect, it } from 'vitest'
import { openTestBackend, type TestBackend, type TestUser } from '../../../tests/ground/backend.ts'

let backend: TestBackend
let ann: TestUser
let company_id: string
/** As the service answers: the base itself and some 160 others, in the order of their codes. */
const codes = Array.from(
  { length: 160 },
  (_, i) => `A${String.fromCharCode(65 + (i % 26), 65 + i / 26)}`,
)
const rates = Object.fromEntries(codes.map((code) => [code, 2]))
let answer = { status: 200, body: JSON.stringify({ result: 'success', rates }) }
const asked: (string | undefined)[] = []
const service = createServer((request, response) => {
  asked.push(request.url)
  response.writeHead(answer.status).end(answer.body)
})

beforeAll(async () => {
  await new Promise<void>((done) => service.listen(0, '127.0.0.1', done))
  backend = await openTestBackend({
    ALLOW_LOCAL_CALLS: 'true',
    EXCHANGE_RATE_SERVER: `http://127.0.0.1:${(service.address() as AddressInfo).port}`,
  })
  ann = await backend.user('ann')
  const workspace_id = await backend.workspace(ann)
  const company = { workspace_id, name: 'Northwind', base_currency: 'USD' }
  const { data } = await ann.client.from('ledgra_companies').insert(company).select().single()
  company_id = data!.id
  const p_patch = { fx: { enabled_currencies: ['USD', 'EUR', 'GBP'] } }
  await ann.client.rpc('ledgra_merge_settings', { p_company_id: company_id, p_patch })
})
afterAll(async () => {
  service.close()
  await backend.close()
})

const fetchRates = (who = ann) =>
  who.client.functions.invoke('fiscora-exchange-rates', { body: { company_id } })
const stored = async () => (await ann.client.from('ledgra_fx_rates').select()).data!

it('keeps thirty of the day’s rates, the company’s own currencies among them', async () => {
  const day = (euro: number) => ({
    status: 200,
    body: JSON.stringify({ rates: { USD: 1, ...rates, EUR: euro, GBP: 0.8 } }),
  })
  answer = day(0.9)
  expect((await fetchRates()).data).toEqual({ count: 30 })
  expect(asked).toEqual(['/v6/latest/USD'])
  // Asked again, the day has its later rates and no second ones.
  answer = day(0.95)
  await fetchRates()
  const rows = await stored()
  expect(rows).toHaveLength(30)
  expect(rows.find((row) => row.quote_currency === 'EUR')).toMatchObject({
    base_currency: 'USD',
    rate: 0.95,
    company_id: null,
  })
  // From now on they come by themselves, once a day.
  const { data: work } = await backend.service
    .from('due_work')
    .select()
    .eq('kind', 'fiscora-exchange-rates')
  expect(work).toHaveLength(1)

  const own = { company_id, rate_date: rows[0]!.rate_date, base_currency: 'USD', rate: 0.5 }
  await ann.client.from('ledgra_fx_rates').insert({ ...own, quote_currency: 'EUR' })
  const question = { p_company_id: company_id, p_currency: 'EUR', p_date: own.rate_date }
  expect((await ann.client.rpc('ledgra_exchange_rate', question)).data).toBe(0.5)
})

it('says so when the service fails, and stores nothing for strangers', async () => {
  const before = await stored()
  for (const failure of [
    { status: 503, body: '{}' },
    { status: 200, body: 'Busy' },
  ]) {
    answer = failure
    const { error } = await fetchRates()
    expect(await error.context.json()).toMatchObject({ detail: 'FX provider unavailable' })
  }
  const stranger = await backend.user('stranger')
  expect((await fetchRates(stranger)).error.context.status).toBe(403)
  expect(await stored()).toEqual(before)
})
