/*
 * Makes the documents of a list in batches, and sees to the payments for templates. A run keeps
 * its progress in the database: each pass takes the next waiting rows, fills the template and
 * stores the results, so a call that was broken off is continued by the next. Sales are followed
 * in a similar way, by work that puts itself in line again until they are settled.
 */
import { readObject, readText } from '#lib/read.ts'
import type { RichDocument } from '#lib/richText/document.ts'
import { fillTemplate, formatsOf, readRegistry } from '#lib/templates/fillTemplate.ts'
import { asService } from '../clients.ts'
import { dataOf } from '../dataOf.ts'
import type { FunctionHost } from '../host.ts'
import { mailNotice } from '../mail/mailNotice.ts'
import { followPayments, sendPayout, settleSale } from '../payments/sales.ts'
import type { DueHandlers } from './handlers.ts'

/** Stored in one step, between which others have their turn. */
const rowsAtOnce = 25
/** After so many milliseconds the rest is left to the next call. */
const budget = 20_000
/**
 * Used instead when the host says that its calls have to be brief.
 */
const briefBudget = 800

/** Makes the documents of a list, from the first row that has none. */
async function goOnWithRun(payload: unknown, host: FunctionHost): Promise<void> {
  const db = asService(host)
  const runId = readText(readObject(payload).run_id, '')
  const run = dataOf(await db.from('patternly_bulk_runs').select().eq('id', runId).maybeSingle())
  // A run that is gone or has ended needs nothing more, so work left over for it ends here without
  // an error.
  if (run?.status !== 'running') return
  const registry = readRegistry(run.variables)
  // The currency is stored along with the notation but handed on by itself, as USD when none is
  // given.
  const { currency, ...notation } = readObject(run.notation)
  const formats = formatsOf(notation, readText(currency, 'USD'), run.language ?? 'en')
  const body = run.body_tiptap as unknown as RichDocument
  const end = Date.now() + (host.isBrief ? briefBudget : budget)
  for (;;) {
    const rows = dataOf(
      await db
        .from('patternly_bulk_run_items')
        .select('id, context_values')
        .match({ bulk_run_id: runId, status: 'waiting' })
        .order('row_index')
        .limit(rowsAtOnce),
    )
    if (rows.length === 0) return
    // A row that lacks a value doesn't throw. It becomes a result with an error, so the other rows
    // of its batch are still kept.
    const results = rows.map(({ id, context_values }) => {
      const { check, document, text } = fillTemplate(
        body,
        registry,
        readObject(context_values),
        formats,
      )
      if (check.ok) return { id, body: document, text }
      return { id, error: check.issues.map(({ message }) => message).join('. ') }
    })
    // Has to take these rows out of 'waiting', or the next pass would fetch the same ones again.
    // It answers how many are left.
    const left = dataOf(
      await db.rpc('keep_patternly_rows', { p_run_id: runId, p_rows: results as never }),
    )
    if (left === 0) return
    // Looked at after a batch is stored, so even a call with little time gets one batch further
    // before it puts the rest in line.
    if (Date.now() > end) {
      dataOf(
        await db.rpc('schedule_work', { p_kind: 'patternly-run', p_payload: payload as never }),
      )
      return
    }
  }
}

/** Asks what became of a sale, until that is settled: the payment service's own messages may never come. */
async function followSale(payload: unknown, host: FunctionHost): Promise<void> {
  const p_id = readText(readObject(payload).purchase_id, '')
  // A false answer means that there is nothing left to ask, and the sale isn't woken again.
  if (!(await settleSale(host, p_id))) return
  const db = asService(host)
  const { created_at } = dataOf(
    await db.from('patternly_purchases').select('created_at').eq('id', p_id).single(),
  )
  const age = Date.now() - Date.parse(created_at)
  // Waits half the sale's age, but at least a minute: after 40 seconds it asks again in one
  // minute, after an hour in 30 minutes. So an old sale is asked about less and less often.
  const p_at = new Date(Date.now() + Math.max(60_000, age / 2)).toISOString()
  dataOf(await db.rpc('wake_patternly_sale', { p_id, p_at }))
}

/**
 * Three days in milliseconds: how far back payments are followed.
 */
const lately = 3 * 86_400_000

export const patternlyHandlers: DueHandlers = {
  'patternly-run': goOnWithRun,
  'patternly-notice-mail': (payload, host) =>
    mailNotice(host, payload, {
      app: 'juriva',
      note: 'Under Templates › Settings › Notifications you choose what you are written about.',
    }),
  'patternly-sale': followSale,
  'patternly-payout': (payload, host) =>
    sendPayout(host, readText(readObject(payload).payout_id, '')),
  'patternly-payments': async (_, host) => {
    dataOf(await asService(host).rpc('resume_patternly_payments'))
    await followPayments(host, Date.now() - lately)
  },
}
