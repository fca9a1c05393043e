import { readFilled, readList, readObject, readText } from '#lib/read.ts'
import { type FunctionHost, requiredEnv } from '../host.ts'
import { outgoingFetch } from '../outgoing/outgoingFetch.ts'
import { Refusal } from '../reply.ts'

/** The setting with the account at EasyPost, which asks the carriers. */
export const trackingSecret = 'EASYPOST_API_KEY'

export interface CarrierEvent {
  status: string
  message: string | null
  location: string | null
  occurred_at: string
}

/** The service's words for where a parcel is, as a shipment has them. */
const statuses: Record<string, string | undefined> = {
  pre_transit: 'label_purchased',
  in_transit: 'in_transit',
  out_for_delivery: 'out_for_delivery',
  available_for_pickup: 'out_for_delivery',
  delivered: 'delivered',
  return_to_sender: 'returned',
  failure: 'exception',
  error: 'exception',
  cancelled: 'cancelled',
}

/** The carriers by the names under which the service knows them. It recognises others by the number. */
const carriers: Record<string, string | undefined> = {
  ups: 'UPS',
  usps: 'USPS',
  fedex: 'FedEx',
  dhl: 'DHLExpress',
  dhlexpress: 'DHLExpress',
  dpd: 'DPD',
  gls: 'GLS',
  canadapost: 'CanadaPost',
  royalmail: 'RoyalMail',
}

/** What the tracking service answers, as events. Those that say nothing or have no time are left out. */
export const readCarrierEvents = (answer: unknown): CarrierEvent[] =>
  readList(readObject(answer).tracking_details).flatMap((detail) => {
    const { status, message, description, datetime, tracking_location } = readObject(detail)
    const known = statuses[readText(status, '')]
    const moment = readText(datetime, '')
    if (!known || Number.isNaN(Date.parse(moment))) return []
    const { city, state, country } = readObject(tracking_location)
    return {
      status: known,
      message: readFilled(message) ?? readFilled(description) ?? null,
      location: [city, state, country].map(readFilled).filter(Boolean).join(', ') || null,
      occurred_at: new Date(moment).toISOString(),
    }
  })

/** Asks where a parcel has been. Asked again about the same number, the service gives what it knows by then. */
export async function fetchCarrierEvents(
  host: FunctionHost,
  { carrier, number }: { carrier: string; number: string },
): Promise<CarrierEvent[]> {
  const server = host.env('EASYPOST_SERVER') || 'https://api.easypost.com'
  const name = carriers[carrier.toLowerCase().replace(/[^a-z]/g, '')]
  const response = await outgoingFetch(host, `${server}/v2/trackers`, {
    method: 'POST',
    headers: {
      authorization: `Basic ${btoa(`${requiredEnv(host, trackingSecret)}:`)}`,
      'content-type': 'application/json',
    },
    body: JSON.stringify({ tracker: { tracking_code: number, ...(name && { carrier: name }) } }),
    timeLimit: 20_000,
    sizeLimit: 1_000_000,
  })
  const answer: unknown = await response.json().catch(() => undefined)
  if (!response.ok) {
    const reason = readFilled(readObject(readObject(answer).error).message)
    throw new Refusal(502, 'tracking_failed', reason ?? 'The tracking service gave no answer.')
  }
  return readCarrierEvents(answer)
}
