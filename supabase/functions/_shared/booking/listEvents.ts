/*
 * Turns a request for somebody's own outside events into the connection to read and a stretch in
 * milliseconds. Action, caller and body are checked in this order before the connection is looked
 * up; fetching is left to the caller of `askedEvents`.
 */
import { z } from 'zod'
import { actionOf } from '../actionOf.ts'
import { dataOf } from '../dataOf.ts'
import type { FunctionHost } from '../host.ts'
import { readBody } from '../readBody.ts'
import { Refusal } from '../reply.ts'
import { caller } from '../rights/caller.ts'
import type { Connection } from './busyTimes.ts'

const moment = z.iso.datetime({ offset: true })

/**
 * Exactly 100 days is already refused.
 */
export const stretch = z
  .object({ timeMin: moment, timeMax: moment })
  .refine(
    ({ timeMin, timeMax }) => Date.parse(timeMax) - Date.parse(timeMin) < 100 * 86_400_000,
    'Ask for three months at most.',
  )

/** What a call for somebody's own outside events is about. */
export async function askedEvents(request: Request, host: FunctionHost, provider: string) {
  actionOf(request, ['list-events'])
  const { db, user } = await caller(request, host)
  const { timeMin, timeMax } = await readBody(request, stretch)
  // Matched by the caller's own id, so nobody names another person's connection.
  const connection: Connection | null = dataOf(
    await db
      .from('daymark_connections')
      .select('id, user_id, provider, account_id')
      .match({ user_id: user.id, provider, has_calendar: true })
      .maybeSingle(),
  )
  if (!connection) throw new Refusal(422, 'not_connected', 'This calendar isn’t connected.')
  return { connection, from: Date.parse(timeMin), until: Date.parse(timeMax) }
}
