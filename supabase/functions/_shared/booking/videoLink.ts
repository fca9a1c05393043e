/*
 * Asks a host's connected video service for a meeting and returns the address that guests join by.
 * A table keyed by location type holds what differs between the services: where to post, what to
 * send and which field of the answer carries the link. The function looks up that entry, finds the
 * person's connection, posts with the token of its account and checks what came back. An unknown
 * location type or a missing connection gives undefined, while a service that fails to deliver a
 * link ends in a refusal.
 */
import { readObject, readText } from '#lib/read.ts'
import { openAccount } from '../accounts/signIn.ts'
import { asService } from '../clients.ts'
import { dataOf } from '../dataOf.ts'
import type { FunctionHost } from '../host.ts'
import { outgoingFetch } from '../outgoing/outgoingFetch.ts'
import { Refusal } from '../reply.ts'

interface Meeting {
  title: string
  starts_at: string
  ends_at: string
}

interface VideoService {
  provider: 'google' | 'microsoft' | 'zoom'
  address: (host: FunctionHost) => string
  ask: (meeting: Meeting) => object
  link: (answer: Record<string, unknown>) => unknown
}

const services: Record<string, VideoService> = {
  google_meet: {
    provider: 'google',
    address: (host) =>
      `${host.env('GOOGLE_MEET_SERVER') || 'https://meet.googleapis.com'}/v2/spaces`,
    // The meeting's title and times aren't sent here; the body is an empty JSON object.
    ask: () => ({}),
    link: ({ meetingUri }) => meetingUri,
  },
  teams: {
    provider: 'microsoft',
    address: (host) =>
      `${host.env('MICROSOFT_GRAPH_SERVER') || 'https://graph.microsoft.com/v1.0'}/me/onlineMeetings`,
    ask: ({ title, starts_at, ends_at }) => ({
      subject: title,
      startDateTime: starts_at,
      endDateTime: ends_at,
    }),
    link: ({ joinWebUrl }) => joinWebUrl,
  },
  zoom: {
    provider: 'zoom',
    address: (host) => `${host.env('ZOOM_SERVER') || 'https://api.zoom.us/v2'}/users/me/meetings`,
    // The length goes out in whole minutes instead of an end time: 09:00 to 09:45 is 2,700,000 ms,
    // which gives 45.
    ask: ({ title, starts_at, ends_at }) => ({
      topic: title,
      type: 2,
      start_time: starts_at,
      duration: Math.round((Date.parse(ends_at) - Date.parse(starts_at)) / 60_000),
      timezone: 'UTC',
    }),
    link: ({ join_url }) => join_url,
  },
}

export const makesLinks = (locationType: string): boolean => locationType in services

/** A link of the host's own video service, or nothing where they have connected none. */
export async function makeVideoLink(
  host: FunctionHost,
  userId: string,
  locationType: string,
  meeting: Meeting,
): Promise<string | undefined> {
  const service = services[locationType]
  if (!service) return undefined
  const connection = dataOf(
    await asService(host)
      .from('daymark_connections')
      .select('account_id')
      .match({ user_id: userId, provider: service.provider, has_video: true })
      .maybeSingle(),
  )
  if (!connection) return undefined
  const response = await outgoingFetch(host, service.address(host), {
    method: 'POST',
    headers: {
      authorization: `Bearer ${await openAccount(host, connection.account_id)}`,
      'content-type': 'application/json',
    },
    body: JSON.stringify(service.ask(meeting)),
    timeLimit: 15_000,
  })
  const link = readText(service.link(readObject(await response.json().catch(() => undefined))), '')
  // Both must hold: a success status without a web address in the expected field is refused too,
  // and the message then names that status.
  if (response.ok && /^https?:\/\//.test(link)) return link
  throw new Refusal(502, 'provider_failed', `The video service answered ${response.status}.`)
}
