import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { afterAll, beforeAll, expect, it } from 'vitest'
import { openTestCompany, type TestCompany } from '../../../tests/ground/financeCompany.ts'

const scan = (status: string, datetime: string | null, message: string, city: string | null) => ({
  object: 'TrackingDetail',
  message,
  description: null,
  status,
  status_detail: 'status_update',
  datetime,
  source: 'UPS',
  tracking_location: { object: 'TrackingLocation', city, state: city && 'TX', country: 'US' },
})
/** As the service answered for a parcel on its way; a scan can lack its time. */
const onItsWay = [
  scan('pre_transit', '2026-12-01T10:19:05Z', 'BILLING INFORMATION RECEIVED', null),
  scan('in_transit', '2026-12-02T08:00:00Z', 'Departed from Facility', 'Houston'),
  scan('unknown', '2026-12-02T09:00:00Z', 'Customs', null),
  scan('in_transit', null, 'No time', null),
]
let answer = { status: 200, body: {} as object }
const asked: { key?: string; body: unknown }[] = []
const service = createServer(async (request, response) => {
  let text = ''
  for await (const part of request) text += part
  asked.push({ key: request.headers.authorization, body: JSON.parse(text) })
  response.writeHead(answer.status).end(JSON.stringify(answer.body))
})
const env: Record<string, string> = { ALLOW_LOCAL_CALLS: 'true' }
let c: TestCompany

beforeAll(async () => {
  await new Promise<void>((done) => service.listen(0, '127.0.0.1', done))
  env.EASYPOST_SERVER = `http://127.0.0.1:${(service.address() as AddressInfo).port}`
  c = await openTestCompany('USD', { ...env, EASYPOST_API_KEY: 'EZTK-test' })
})
afterAll(async () => {
  service.close()
  await c.backend.close()
})

const shipmentOf = (company: TestCompany, tracking_number: string | null) =>
  company.add('ledgra_shipments', { carrier: 'ups', tracking_number })
const refresh = async (shipment_id: string, { owner } = c) => {
  const body = { action: 'refresh_tracking', shipment_id }
  const { data, error } = await owner.client.functions.invoke('ledgra-carrier-tracking', { body })
  if (error) throw new Error(String(error.context.status))
  return data
}

it('keeps what the carrier tells, each event once, and moves the shipment on', async () => {
  const id = await shipmentOf(c, '1Z6F82W96892083744')
  answer = { status: 200, body: { object: 'Tracker', tracking_details: onItsWay } }
  expect(await refresh(id)).toEqual({ ok: true, events_added: 2 })
  expect(asked).toEqual([
    {
      key: `Basic ${btoa('EZTK-test:')}`,
      body: { tracker: { tracking_code: '1Z6F82W96892083744', carrier: 'UPS' } },
    },
  ])
  const { data } = await c.owner.client
    .from('ledgra_shipment_events')
    .select('status, message, location')
    .order('occurred_at')
  expect(data).toEqual([
    { status: 'label_purchased', message: 'BILLING INFORMATION RECEIVED', location: 'US' },
    { status: 'in_transit', message: 'Departed from Facility', location: 'Houston, TX, US' },
  ])
  const delivered = scan('delivered', '2026-12-03T14:00:00Z', 'Delivered', 'Austin')
  answer.body = { tracking_details: [...onItsWay, delivered] }
  expect(await refresh(id)).toEqual({ ok: true, events_added: 1 })
  expect(await refresh(id)).toEqual({ ok: true, events_added: 0 })
  const [shipment] = await c.sql('select status from ledgra_shipments where id = $1', [id])
  expect(shipment).toEqual({ status: 'delivered' })
})

it('says what is missing or refused, and answers no stranger', async () => {
  const id = await shipmentOf(c, 'EZ-0')
  answer = {
    status: 422,
    body: { error: { code: 'TRACKER.CREATE.ERROR', message: 'No carrier found.' } },
  }
  expect(await refresh(id)).toEqual({ ok: false, error: 'No carrier found.' })
  const plain = await shipmentOf(c, null)
  expect(await refresh(plain)).toEqual({
    ok: false,
    error: 'This shipment has no tracking number.',
  })
  const stranger = await c.backend.user('stranger')
  await expect(refresh(id, { ...c, owner: stranger })).rejects.toThrow('403')

  const without = await openTestCompany('USD', env)
  expect(await refresh(await shipmentOf(without, '1Z'), without)).toEqual({
    ok: false,
    reason: 'missing_secret',
    secret: 'EASYPOST_API_KEY',
    carrier: 'ups',
  })
  await without.backend.close()
})
