import { z } from 'zod'
import { readFilled, readObject } from '#lib/read.ts'
import { asService } from '../_shared/clients.ts'
import { databaseRefusal } from '../_shared/databaseRefusal.ts'
import { dataOf } from '../_shared/dataOf.ts'
import { fetchCarrierEvents, trackingSecret } from '../_shared/finance/carrierEvents.ts'
import type { FunctionHost } from '../_shared/host.ts'
import { readBody } from '../_shared/readBody.ts'
import { Refusal, reply } from '../_shared/reply.ts'
import { caller } from '../_shared/rights/caller.ts'

export const body = z.object({ action: z.literal('refresh_tracking'), shipment_id: z.uuid() })

/** Asks a shipment's carrier where it is, and keeps what is new. Without an account it says which setting lacks. */
export default async function track(request: Request, host: FunctionHost) {
  const { db } = await caller(request, host)
  const { shipment_id } = await readBody(request, body)
  const found = await db.rpc('ledgra_shipment_to_track', { p_shipment_id: shipment_id })
  if (found.error) throw databaseRefusal(found.error)
  const { carrier: name, tracking_number } = readObject(found.data)
  const carrier = readFilled(name) ?? 'carrier'
  const number = readFilled(tracking_number)

  if (!host.env(trackingSecret)) {
    return reply({ ok: false, reason: 'missing_secret', secret: trackingSecret, carrier })
  }
  if (!number) return reply({ ok: false, error: 'This shipment has no tracking number.' })
  try {
    const events = await fetchCarrierEvents(host, { carrier, number })
    const stored = dataOf(
      await asService(host).rpc('ledgra_store_carrier_events', {
        p_shipment_id: shipment_id,
        p_source: 'carrier',
        p_events: events.map((event) => ({ ...event })),
      }),
    )
    return reply({ ok: true, events_added: stored })
  } catch (cause) {
    if (!(cause instanceof Refusal)) throw cause
    return reply({ ok: false, error: cause.message })
  }
}
