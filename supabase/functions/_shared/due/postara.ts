import { readObject, readText } from '#lib/read.ts'
import { asService } from '../clients.ts'
import { dataOf } from '../dataOf.ts'
import type { FunctionHost } from '../host.ts'
import { runSequence } from '../mail/box/runSequence.ts'
import { sendWaiting } from '../mail/box/sendWaiting.ts'
import { tellWebhook } from '../mail/box/tellWebhook.ts'
import type { DueHandlers } from './handlers.ts'

/** Longer than a look at a mailbox takes, or any usual letter. */
const patience = 50_000

/**
 * Waits for somebody's own mail server, but not for ever: one that answers a sign at a time would hold up the due work of
 * everybody else. Its own goes on beside that.
 */
async function patiently(host: FunctionHost, work: Promise<unknown>): Promise<void> {
  host.finishLater(work)
  const over = Promise.withResolvers<void>()
  const timer = setTimeout(over.resolve, patience)
  await Promise.race([work, over.promise]).finally(() => clearTimeout(timer))
}

const look = (host: FunctionHost, accountId: string) =>
  patiently(host, asService(host).functions.invoke('postara-sync', { body: { accountId } }))

export const postaraHandlers: DueHandlers = {
  // Each mailbox by a call of its own. What goes wrong stands on it, and the next look comes anyway.
  'postara-look': (payload, host) => look(host, readText(readObject(payload).account_id, '')),
  'postara-letters': (payload, host) =>
    patiently(host, sendWaiting(host, readText(readObject(payload).account_id, ''))),
  'postara-webhook': async (payload, host) => {
    const error = await tellWebhook(host, readText(readObject(payload).delivery_id, ''))
    // Tried again later, until it is written down as failed.
    if (error) throw new Error(error)
  },
  'postara-sequence': async (payload, host) => {
    const id = readText(readObject(payload).sequence_id, '')
    const { data } = await asService(host)
      .from('postara_sequences')
      .select('account_id')
      .eq('id', id)
      .maybeSingle()
    // Whoever has answered a minute ago isn't asked whether they got the last letter.
    if (data) await look(host, data.account_id)
    await runSequence(host, id)
  },
  'postara-wake': async (_, host) => {
    dataOf(await asService(host).rpc('postara_wake'))
  },
  'postara-remove': async (_, host) => {
    while (dataOf(await asService(host).rpc('postara_remove')));
  },
}
