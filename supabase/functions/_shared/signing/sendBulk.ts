import { asService } from '../clients.ts'
import { dataOf } from '../dataOf.ts'
import type { FunctionHost } from '../host.ts'
import { mailServer } from '../mail/smtp.ts'
import { type answerOf, noMailServer } from './mailSigners.ts'
import { sendAgreement } from './sendAgreement.ts'

/** Other due work waits no longer than this. */
const budget = 40_000

/** Why nobody was reached, or nothing when someone was. */
export function deliveryError(answer: ReturnType<typeof answerOf>): string | undefined {
  if (answer.success || answer.results.some(({ success }) => success)) return undefined
  return answer.error ?? 'Email provider did not accept the message'
}

const mustWait = Symbol('Too many letters for now')
/** When it goes on after too many letters. */
const anHour = 3_600_000

/** Sends the agreements of a job one after the other. Says when to go on while some are left for another time. */
export async function sendBulk(host: FunctionHost, jobId: string): Promise<Date | undefined> {
  const db = asService(host)
  const end = Date.now() + budget
  const job = dataOf(
    await db
      .from('inkseal_bulk_jobs')
      .select('created_by, inkseal_bulk_recipients (id, position, status, document_id)')
      .eq('id', jobId)
      .maybeSingle(),
  )
  const waiting = (job?.inkseal_bulk_recipients ?? [])
    .filter(({ status }) => status === 'pending')
    .sort((a, b) => a.position - b.position)

  for (const { id, document_id: documentId } of waiting) {
    if (Date.now() > end) return new Date()
    const error = documentId
      ? await sendOnce(documentId, job?.created_by ?? undefined)
      : 'This agreement was deleted.'
    if (error === mustWait) return new Date(Date.now() + anHour)
    dataOf(
      await db
        .from('inkseal_bulk_recipients')
        .update({
          status: error && error !== noMailServer ? 'failed' : 'sent',
          error: error ?? null,
        })
        .eq('id', id),
    )
    dataOf(await db.rpc('inkseal_count_bulk', { p_job_id: jobId }))
  }
  return undefined

  async function sendOnce(
    documentId: string,
    userId?: string,
  ): Promise<string | typeof mustWait | undefined> {
    // The work may have been stopped between the mail and its note.
    const reached = dataOf(
      await db
        .from('inkseal_signers')
        .select('id')
        .eq('document_id', documentId)
        .not('notified_at', 'is', null),
    )
    if (reached.length > 0) return undefined
    try {
      const answer = await sendAgreement(host, documentId, userId)
      const error = deliveryError(answer)
      if (error && answer.results.some((result) => result.mustWait)) return mustWait
      // The agreement is open and waits for its link to be handed over: nothing failed.
      return error && !mailServer(host.env) ? noMailServer : error
    } catch (error) {
      // One agreement that can't be sent doesn't hold up the others.
      return (error instanceof Error && error.message) || 'Email delivery failed'
    }
  }
}
