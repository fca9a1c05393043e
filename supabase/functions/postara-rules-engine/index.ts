/*
 * Lets the database filter a mailbox batch by batch, each batch starting before the point where
 * the last one ended, until none is left or the time is up. Only the mailbox's owner gets that
 * far.
 */
import { z } from 'zod'
import { asService } from '../_shared/clients.ts'
import { dataOf } from '../_shared/dataOf.ts'
import type { FunctionHost } from '../_shared/host.ts'
import { requireBox } from '../_shared/mail/box/mayUse.ts'
import { readBody } from '../_shared/readBody.ts'
import { reply } from '../_shared/reply.ts'
import { caller } from '../_shared/rights/caller.ts'

export const body = z.object({ accountId: z.guid() })

const longest = 30_000

/** Runs a mailbox's filters over the mail that is there, the newest first. Old mail is passed on to nobody. */
export default async function runFilters(request: Request, host: FunctionHost) {
  const { accountId } = await readBody(request, body)
  await requireBox(await caller(request, host), accountId, 'own')
  const db = asService(host)
  const end = Date.now() + longest
  let matches = 0
  let next: string | undefined
  do {
    const found = dataOf(
      await db.rpc('postara_run_filters', {
        p_account_id: accountId,
        ...(next && { p_before: next }),
      }),
    ) as unknown as { next: string | null; met: number }
    matches += found.met
    // The clock is checked between batches, so at least one runs, and one begun at 29 seconds may
    // end after 30.
    next = found.next ?? undefined
  } while (next && Date.now() < end)
  return reply({ matches })
}
