/*
 * Completes a mailbox sign-in and registers the account for mail. The sign-in has to finish first,
 * because only its result tells which rights were granted. Without mail rights the connection is
 * dropped; with them, postara_keep_account makes the mailbox and gives its id.
 */
import { z } from 'zod'
import { finishSignIn } from '../_shared/accounts/signIn.ts'
import { asService } from '../_shared/clients.ts'
import { databaseRefusal } from '../_shared/databaseRefusal.ts'
import { dataOf } from '../_shared/dataOf.ts'
import type { FunctionHost } from '../_shared/host.ts'
import { opensMail } from '../_shared/mail/box/beginBoxSignIn.ts'
import { readBody } from '../_shared/readBody.ts'
import { Refusal, reply } from '../_shared/reply.ts'
import { caller } from '../_shared/rights/caller.ts'

export const body = z.object({ code: z.string().max(5000), state: z.string().max(2000) })

/** Ends a sign-in at Google or Microsoft with a mailbox that is read from now on. */
export default async function connect(request: Request, host: FunctionHost) {
  const person = await caller(request, host)
  const account = await finishSignIn(person, host, await readBody(request, body))
  const db = asService(host)
  if (!opensMail(account.provider, account.granted)) {
    // The connection is deleted before the refusal is thrown, so that an account that can't open
    // mail doesn't stay behind and the person can start over.
    dataOf(await db.from('connected_accounts').delete().eq('id', account.id))
    throw new Refusal(
      422,
      'not_allowed',
      'The mailbox stays closed: on Google’s page, also tick that your mail may be read and sent.',
    )
  }
  const kept = await db.rpc('postara_keep_account', { p_connection_id: account.id })
  if (kept.error) throw databaseRefusal(kept.error)
  return reply({ ok: true, email: account.address, accountId: kept.data })
}
