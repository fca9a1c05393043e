/*
 * Maps each kind of due work for agreements and reports to the handler that carries it out. A
 * handler gets an untyped payload holding little more than ids, reads the current rows through the
 * service client, and leaves quietly when a row is gone or its state no longer calls for the work.
 * Longer jobs are chained through the schedule_work database function: a scheduled send plans the
 * signers' mail, sealing plans one copy per address, and a report plans one letter per reader.
 * State passes between these steps only through payloads and the database.
 */
import { readObject, readText } from '#lib/read.ts'
import { asService } from '../clients.ts'
import { dataOf } from '../dataOf.ts'
import type { FunctionHost } from '../host.ts'
import { mailServer } from '../mail/smtp.ts'
import { mailCopy } from '../signing/mailCopy.ts'
import { mailReport } from '../signing/mailReport.ts'
import { mailSigners } from '../signing/mailSigners.ts'
import { sealAgreement } from '../signing/sealAgreement.ts'
import { openAgreement } from '../signing/sendAgreement.ts'
import { sendBulk } from '../signing/sendBulk.ts'
import { runWorkflow } from '../signing/workflow/runWorkflow.ts'
import type { DueHandlers } from './handlers.ts'
import { mailNotices } from './mailNotices.ts'
import { removeFiles, retain } from './retain.ts'
import { tellService } from './tellService.ts'

/**
 * The handlers named here are hoisted function declarations or imports, so the table can stand
 * above them. documentOf is a const further down, which works because it is read only when a
 * handler runs.
 */
export const inksealHandlers: DueHandlers = {
  'inkseal-scheduled-send': sendWhenDue,
  'inkseal-next-signer': mailNext,
  'inkseal-reminders': remind,
  'inkseal-extended': async (payload, host) => {
    // No `only` list is passed here, unlike in remind, which narrows the mailing to the signers
    // the database reports as due.
    await mailSigners(host, documentOf(payload), { isReminder: true })
  },
  'inkseal-expiry': async (payload, host) => {
    dataOf(
      await asService(host).rpc('inkseal_expire', {
        p_document_id: documentOf(payload),
      }),
    )
  },
  'inkseal-bulk': async (payload, host) => {
    const id = readText(readObject(payload).job_id, '')
    const next = await sendBulk(host, id)
    // The job plans its own next run for as long as sendBulk returns a time, and the chain ends
    // when it returns nothing. The milliseconds in the occasion set one run of a job apart from
    // the next.
    if (next) await schedule(host, 'inkseal-bulk', { job_id: id }, `${id} ${next.getTime()}`, next)
  },
  'inkseal-seal': seal,
  'inkseal-report': report,
  'inkseal-report-copy': async (payload, host) => {
    const { report_id, email } = readObject(payload)
    await mailReport(host, readText(report_id, ''), readText(email, ''))
  },
  'inkseal-copy': async (payload, host) => {
    await mailCopy(host, documentOf(payload), readText(readObject(payload).email, ''))
  },
  'inkseal-workflow': runWorkflow,
  'inkseal-notice-mail': mailNotices,
  'inkseal-delegation': followDelegation,
  'inkseal-retention': retain,
  'inkseal-remove-files': removeFiles,
  'inkseal-integration': tellService,
}

const documentOf = (payload: unknown) => readText(readObject(payload).document_id, '')

/** The agreement's row, or nothing when it was deleted meanwhile. */
async function readAgreement(host: FunctionHost, id: string) {
  // With maybeSingle, no matching row yields null data instead of an error, so callers must test
  // for null before using a field. A handler that needs another column has to add it to this
  // select.
  const data = dataOf(
    await asService(host)
      .from('inkseal_documents')
      .select('id, status, scheduled_send_at, signed_file_url, owner_id, created_by')
      .eq('id', id)
      .maybeSingle(),
  )
  return data
}

/**
 * Plans one piece of work, due at once unless a time is given. Callers build the occasion from
 * what makes the work distinct, such as an id plus a time or an address.
 */
async function schedule(
  host: FunctionHost,
  kind: string,
  payload: Record<string, string>,
  occasion: string,
  dueAt = new Date(),
) {
  dataOf(
    await asService(host).rpc('schedule_work', {
      p_kind: kind,
      p_payload: payload,
      p_due_at: dueAt.toISOString(),
      p_occasion: occasion,
    }),
  )
}

/** Sends an agreement at its time, unless that was put off or it was sent by hand. */
async function sendWhenDue(payload: unknown, host: FunctionHost): Promise<void> {
  const agreement = await readAgreement(host, documentOf(payload))
  const { status, scheduled_send_at: at } = agreement ?? {}
  // A run that comes too early just ends: with a send time of 10:00, one at 09:58 returns here and
  // plans nothing in its place.
  if (!agreement || status !== 'draft' || !at || Date.parse(at) > Date.now()) return
  await openAgreement(host, agreement.id, agreement.created_by ?? undefined)
  await schedule(
    host,
    'inkseal-next-signer',
    { document_id: agreement.id },
    `${agreement.id} ${at}`,
  )
}

/** Mails their links to those whose turn has come. Nobody watches this, so what fails is tried again. */
async function mailNext(payload: unknown, host: FunctionHost): Promise<void> {
  const results = await mailSigners(host, documentOf(payload), { isFirst: true })
  const failed = results.find(({ success }) => !success)
  // One failed signer is enough to throw, after mailSigners has returned its results for the whole
  // call. Without a configured mail server the failure is passed over.
  if (failed && mailServer(host.env)) throw new Error(failed.error)
}

/** Reminds those who are due, each day for as long as the agreement waits. */
async function remind(payload: unknown, host: FunctionHost): Promise<void> {
  const id = documentOf(payload)
  const agreement = await readAgreement(host, id)
  if (!agreement || !['pending', 'in_progress'].includes(agreement.status)) return
  const db = asService(host)
  const [plan, due] = await Promise.all([
    db
      .from('inkseal_reminder_schedules')
      .select('message')
      .match({ document_id: id, is_enabled: true })
      .maybeSingle(),
    db.rpc('inkseal_due_reminders', { p_document_id: id }),
  ])
  if (plan.error ?? due.error) throw plan.error ?? due.error
  // Without an enabled schedule nobody is reminded, even if the database lists signers as due.
  if (!plan.data) return
  const only = due.data ?? []
  if (only.length > 0) {
    await mailSigners(host, id, { only, message: plan.data.message, isReminder: true })
  }
}

/** On a delegation's first and last day: whoever stands in gets the links that now wait for them. */
async function followDelegation(payload: unknown, host: FunctionHost): Promise<void> {
  const data = dataOf(
    await asService(host).rpc('inkseal_follow_delegation', {
      p_id: readText(readObject(payload).delegation_id, ''),
    }),
  )
  for (const id of data) {
    // The random part gives each run a fresh occasion, so a delegation's last day never repeats
    // the text used on its first day for the same agreement.
    await schedule(host, 'inkseal-next-signer', { document_id: id }, `${id} ${crypto.randomUUID()}`)
  }
}

/** Makes the signed file, then sends each side its copy as work of its own: none gets two for another's failure. */
async function seal(payload: unknown, host: FunctionHost): Promise<void> {
  const id = documentOf(payload)
  const agreement = await readAgreement(host, id)
  if (!agreement) return
  // A repeated run finds the signed file's URL and goes straight on to the copies.
  if (!agreement.signed_file_url) await sealAgreement(host, id)
  const db = asService(host)
  const signers = dataOf(await db.from('inkseal_signers').select('email').eq('document_id', id))
  const owner = agreement.owner_id ?? agreement.created_by
  const account = owner ? await db.auth.admin.getUserById(owner) : undefined
  const addresses = [...signers.map(({ email }) => email), account?.data.user?.email ?? '']
  // Trimming and lowercasing come before the Set, so an owner who also signs, with the address
  // typed in other capitals, counts once. A missing account adds an empty string, which the check
  // below drops.
  for (const email of new Set(addresses.map((address) => address.trim().toLowerCase()))) {
    if (email) await schedule(host, 'inkseal-copy', { document_id: id, email }, `${id} ${email}`)
  }
}

/** Plans a report's letters, each as work of its own, and then its next time. */
async function report(payload: unknown, host: FunctionHost): Promise<void> {
  const db = asService(host)
  const id = readText(readObject(payload).report_id, '')
  const data = dataOf(
    await db.from('inkseal_reports').select('next_run_at').eq('id', id).maybeSingle(),
  )
  const at = data?.next_run_at
  // Deleted, stopped or put off meanwhile.
  if (!at || Date.parse(at) > Date.now()) return
  const readers = dataOf(await db.rpc('inkseal_report_readers', { p_report_id: id }))
  for (const email of readers) {
    await schedule(host, 'inkseal-report-copy', { report_id: id, email }, `${id} ${at} ${email}`)
  }
  // The database knows when that is.
  dataOf(
    await db.from('inkseal_reports').update({ updated_at: new Date().toISOString() }).eq('id', id),
  )
}
