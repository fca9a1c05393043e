import { z } from 'zod'
import { asService } from '../_shared/clients.ts'
import { dataOf } from '../_shared/dataOf.ts'
import type { FunctionHost } from '../_shared/host.ts'
import { requireBox } from '../_shared/mail/box/mayUse.ts'
import { inBox } from '../_shared/mail/box/openBox.ts'
import { type Reading, readBox } from '../_shared/mail/box/readBox.ts'
import { fileLeft, sendWaiting } from '../_shared/mail/box/sendWaiting.ts'
import { tellBox } from '../_shared/mail/box/tellBox.ts'
import { waitForNews } from '../_shared/mail/box/waitForNews.ts'
import { readBody } from '../_shared/readBody.ts'
import { Refusal, reply } from '../_shared/reply.ts'
import { caller, isService } from '../_shared/rights/caller.ts'
import { reasonOf } from '../_shared/steps/runSteps.ts'

export const body = z.object({
  accountId: z.guid(),
  /** For an open page: news come as they arrive, for as long as it asks again each minute. */
  listens: z.boolean().default(false),
})

/** A page asks again after less than this. */
const listening = 55_000

/**
 * Carries to a mailbox what was done here, and brings what is new there. Due work calls this for each mailbox by itself:
 * where calls are brief, one of them has little time of the processor.
 */
export default async function sync(request: Request, host: FunctionHost) {
  const { accountId, listens } = await readBody(request, body)
  if (!isService(request, host)) await requireBox(await caller(request, host), accountId)
  const reading = (time: number): Reading => ({
    end: Date.now() + time,
    most: host.isBrief ? 250 : Number.POSITIVE_INFINITY,
  })
  const db = asService(host)
  if (listens) {
    const asked = { p_account_id: accountId, p_seconds: listening / 1000 }
    if (!dataOf(await db.rpc('postara_listen', asked))) return reply({ isMore: false })
  }
  // Due work that was stopped halfway begins again after ten minutes. Letters don't wait for that.
  host.finishLater(
    sendWaiting(host, accountId).catch((error) =>
      console.error('Waiting letters could not be sent:', reasonOf(error)),
    ),
  )
  const first = Promise.withResolvers<boolean>()
  const work = inBox(host, accountId, async (box) => {
    // Where the last look failed, it may have been over one of these. New mail doesn't wait for them.
    const hadTrouble = box.account.error !== null
    if (!hadTrouble) await tellBox(box)
    const isMore = await readBox(box, reading(listens ? 8000 : 40_000))
    if (hadTrouble) await tellBox(box)
    first.resolve(isMore)
    if (isMore) dataOf(await db.rpc('postara_look_again', { p_account_id: accountId }))
    else await fileLeft(box)
    if (listens) await waitForNews(box, listening, () => readBox(box, reading(10_000)))
  }).catch(async (error) => {
    // Some say the same to whoever has too many connections.
    const isBusy = ['UNAVAILABLE', 'LIMIT', 'INUSE'].includes(error?.serverResponseCode)
    const isWrong = (error?.authenticationFailed && !isBusy) || error?.code === 'signed_out'
    const reason = isWrong
      ? 'The mail server refused the sign-in. Connect this mailbox again.'
      : `This mailbox can’t be read now: ${error?.responseText || reasonOf(error)}`
    if (!(error instanceof Refusal && error.code === 'not_connected')) {
      await db
        .from('postara_accounts')
        .update({ error: reason.slice(0, 500), ...(listens && { listened_until: null }) })
        .eq('id', accountId)
    }
    first.reject(
      new Refusal(isWrong ? 422 : 502, isWrong ? 'signed_out' : 'mailbox_closed', reason),
    )
  })
  if (listens) host.finishLater(work)
  return reply({ isMore: await first.promise })
}
