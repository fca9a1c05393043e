/*
 * Links a person's outside account in two steps around a sign-in elsewhere. `begin` returns the
 * address to send the browser to, and `finish` takes the code and state that come back, works out
 * what was granted and stores it as the person's one connection for that provider. `offered` lists
 * the providers that this host can use. The scopes asked for at the start are the same ones
 * checked at the end.
 */
import { z } from 'zod'
import { hasProvider } from '../_shared/accounts/providers.ts'
import { beginSignIn, finishSignIn } from '../_shared/accounts/signIn.ts'
import { readCalendar } from '../_shared/booking/busyTimes.ts'
import { asService } from '../_shared/clients.ts'
import { dataOf } from '../_shared/dataOf.ts'
import type { FunctionHost } from '../_shared/host.ts'
import { readBody } from '../_shared/readBody.ts'
import { Refusal, reply } from '../_shared/reply.ts'
import { caller } from '../_shared/rights/caller.ts'

const providers = ['google', 'microsoft', 'zoom'] as const
type Provider = (typeof providers)[number]

export const body = z.discriminatedUnion('action', [
  z.object({ action: z.literal('offered') }),
  z.object({
    action: z.literal('begin'),
    provider: z.enum(providers),
    returnTo: z.string().max(2000),
  }),
  z.object({
    action: z.literal('finish'),
    code: z.string().max(5000),
    state: z.string().max(2000),
  }),
])

/** Calendars are only read. */
const scopes: Record<Provider, { calendar?: string; video?: string }> = {
  google: {
    calendar: 'https://www.googleapis.com/auth/calendar.events.readonly',
    video: 'https://www.googleapis.com/auth/meetings.space.created',
  },
  microsoft: {
    calendar: 'https://graph.microsoft.com/Calendars.Read',
    video: 'https://graph.microsoft.com/OnlineMeetings.ReadWrite',
  },
  zoom: { video: 'meeting:write:meeting' },
}

/** Connects somebody's calendars and video services elsewhere. */
export default async function connect(request: Request, host: FunctionHost) {
  const person = await caller(request, host)
  const asked = await readBody(request, body)
  if (asked.action === 'offered') {
    return reply({ offered: providers.filter((provider) => hasProvider(host, provider)) })
  }
  if (asked.action === 'begin') {
    const url = await beginSignIn(person, host, {
      provider: asked.provider,
      app: 'daymark',
      scopes: Object.values(scopes[asked.provider]),
      returnTo: asked.returnTo,
    })
    return reply({ url })
  }

  // By now the account has a row in connected_accounts, so the steps below must delete it if they
  // turn it down.
  const account = await finishSignIn(person, host, asked)
  const db = asService(host)
  const { calendar, video } = scopes[account.provider as Provider]
  // A missing scope counts as not granted, so zoom never has a calendar. If the provider didn't
  // say what was granted, its scopes count as granted.
  const isGranted = (scope: string | undefined) =>
    scope !== undefined &&
    // Microsoft names its scopes in short.
    (!account.granted || account.granted.some((each) => scope.endsWith(each)))
  const row = {
    user_id: person.user.id,
    provider: account.provider,
    account_id: account.id,
    address: account.address,
    has_calendar: isGranted(calendar),
    has_video: isGranted(video),
    sync_enabled: true,
    error: null,
  }
  if (!row.has_calendar && !row.has_video) {
    dataOf(await db.from('connected_accounts').delete().eq('id', account.id))
    throw new Refusal(
      422,
      'not_allowed',
      'Nothing was connected: on the sign-in page, also tick what Daymark may do.',
    )
  }
  // Read before the upsert, which overwrites the old `account_id`.
  const before = dataOf(
    await db
      .from('daymark_connections')
      .select('account_id')
      .match({ user_id: row.user_id, provider: row.provider })
      .maybeSingle(),
  )
  // There is one row for a user and provider, so connecting again replaces it and clears its
  // `error`.
  const connection = dataOf(
    await db
      .from('daymark_connections')
      .upsert(row, { onConflict: 'user_id,provider' })
      .select()
      .single(),
  )
  // Another account took the place of the old one, which nothing here points to any more. Signing
  // in again with the same account must not delete it.
  if (before && before.account_id !== account.id) {
    dataOf(await db.from('connected_accounts').delete().eq('id', before.account_id))
  }
  if (connection.has_calendar) host.finishLater(readCalendar(host, connection))
  return reply({ provider: account.provider, address: account.address })
}
