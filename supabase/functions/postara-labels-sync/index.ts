/*
 * Records a label change in the database and then has tellBox carry it to the mailbox. The change
 * is made through the caller's own database client, and an error there ends the call before the
 * mailbox is opened.
 */
import { z } from 'zod'
import { databaseRefusal } from '../_shared/databaseRefusal.ts'
import type { FunctionHost } from '../_shared/host.ts'
import { inBox } from '../_shared/mail/box/openBox.ts'
import { tellBox } from '../_shared/mail/box/tellBox.ts'
import { readBody } from '../_shared/readBody.ts'
import { reply } from '../_shared/reply.ts'
import { caller } from '../_shared/rights/caller.ts'

export const body = z.object({
  account_id: z.guid(),
  op: z.enum(['apply', 'remove']),
  label_id: z.guid(),
  thread_ids: z.array(z.guid()).min(1).max(1000),
})

/** Puts a label on threads or takes it off, here and at a provider that knows labels. */
export default async function syncLabels(request: Request, host: FunctionHost) {
  const { db } = await caller(request, host)
  const { account_id, op, label_id, thread_ids } = await readBody(request, body)
  const { error } = await db.rpc('postara_label', {
    p_account_id: account_id,
    p_label_id: label_id,
    p_threads: thread_ids,
    p_op: op,
  })
  if (error) throw databaseRefusal(error)
  // The label is already stored here, so an error from the mailbox fails the call without undoing
  // it.
  await inBox(host, account_id, tellBox)
  return reply({ ok: true })
}
