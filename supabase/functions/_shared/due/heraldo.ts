/*
 * Runs the due work of campaigns, reader figures, exports and automations, one handler for each
 * kind of work. A handler reads its ids out of an untyped payload, then calls database functions
 * or marketing helpers with the service client. Long work comes in turns: a helper returns what is
 * left, and goesOn schedules that under the same kind, so the payload carries the progress. The
 * daily work has a fixed order, in which reading figures come before the rules and segments that
 * depend on them.
 */
import type { Json } from '#lib/database.generated.ts'
import { readObject, readText } from '#lib/read.ts'
import { asService } from '../clients.ts'
import { dataOf } from '../dataOf.ts'
import type { FunctionHost } from '../host.ts'
import { campaignMailing } from '../marketing/campaignMailing.ts'
import { lookAfterDomains } from '../marketing/lookAfterDomains.ts'
import { lookAtReaders } from '../marketing/lookAtReaders.ts'
import { runAutomation } from '../marketing/runAutomation.ts'
import { sendingState } from '../marketing/sendingState.ts'
import { writeExport } from '../marketing/writeExport.ts'
import type { DueHandlers } from './handlers.ts'
import { mailMarketingNotices } from './mailMarketingNotices.ts'

export const heraldoHandlers: DueHandlers = {
  'heraldo-send': beginCampaign,
  'heraldo-daily': async (payload, host) => {
    // Segments and rules, which come then, go by how people read.
    if (await goesOn('heraldo-daily', await lookAtReaders(host, payload), host)) return
    // Reached once lookAtReaders leaves no rest. On a later turn the payload is the rest of the
    // turn before, so that has to carry workspace_id as well.
    const workspaceId = idIn(payload, 'workspace_id')
    await doDailyWork(host, workspaceId)
    await lookAfterDomains(host, workspaceId)
  },
  'heraldo-look': async (payload, host) => {
    await goesOn('heraldo-look', await lookAtReaders(host, payload), host)
  },
  'heraldo-domains': (payload, host) => lookAfterDomains(host, idIn(payload, 'workspace_id')),
  'heraldo-export': async (payload, host) => {
    await goesOn('heraldo-export', await writeExport(host, payload), host)
  },
  'heraldo-remove-export': async (payload, host) => {
    const folder = readText(readObject(payload).folder, '')
    const files = asService(host).storage.from('heraldo-exports')
    // Lists from the start every time, since removed files no longer turn up. With 250 files the
    // rounds take 100, 100 and 50, and a fourth, empty list ends the loop.
    for (;;) {
      const found = dataOf(await files.list(folder, { limit: 100 }))
      if (found.length === 0) return
      // The list gives names within the folder, while remove wants whole paths.
      dataOf(await files.remove(found.map(({ name }) => `${folder}/${name}`)))
    }
  },
  'heraldo-test': async (payload, host) => {
    dataOf(await asService(host).rpc('heraldo_end_test', { p_test_id: idIn(payload, 'test_id') }))
  },
  'heraldo-report': async (payload, host) => {
    dataOf(await asService(host).rpc('heraldo_renew_report', { p_id: idIn(payload, 'report_id') }))
  },
  'heraldo-automation': async (payload, host) => {
    const db = asService(host)
    const p_automation_id = readText(readObject(payload).automation_id, '')
    dataOf(await db.rpc('heraldo_watch_automation', { p_automation_id }))
    await runAutomation(host, p_automation_id)
    dataOf(await db.rpc('heraldo_plan_automation', { p_automation_id }))
  },
  'heraldo-alerts': async (payload, host) => {
    const p_workspace_id = readText(readObject(payload).workspace_id, '')
    dataOf(await asService(host).rpc('heraldo_check_alerts', { p_workspace_id }))
  },
  'heraldo-notice-mail': mailMarketingNotices,
}

/** Has the rest of long work done after whatever else is due, and says whether there is any. */
async function goesOn(p_kind: string, rest: object | undefined, host: FunctionHost) {
  if (!rest) return false
  dataOf(await asService(host).rpc('schedule_work', { p_kind, p_payload: rest as Json }))
  return true
}

const idIn = (payload: unknown, name: string) => readText(readObject(payload)[name], '')

/** One rule and one segment after the other, so that nobody waits for all of them. */
async function doDailyWork(host: FunctionHost, p_workspace_id: string): Promise<void> {
  const db = asService(host)
  // The two tables mark their active rows in different columns, hence the flag. The id settles the
  // order of rows created at the same moment.
  const idsOf = async (table: 'heraldo_engagement_rules' | 'heraldo_segments', flag: string) =>
    dataOf(
      await db
        .from(table)
        .select('id')
        .eq('workspace_id', p_workspace_id)
        .eq(flag, true)
        .order('created_at')
        .order('id'),
    )
  for (const { id } of await idsOf('heraldo_engagement_rules', 'is_active')) {
    // The call in the condition is the whole work: it is repeated until it returns 0. Results of
    // 500, 20 and 0 mean three calls.
    while (dataOf(await db.rpc('heraldo_run_rule', { p_rule_id: id })) > 0);
  }
  // These ids are read after the last rule has run, so the recount sees what the rules have
  // changed.
  for (const { id } of await idsOf('heraldo_segments', 'is_smart')) {
    dataOf(await db.rpc('heraldo_recount_segment', { p_id: id }))
  }
  dataOf(await db.rpc('heraldo_daily', { p_workspace_id }))
}

/** Settles what a campaign says and who gets it, then lets its letters go. */
async function beginCampaign(payload: unknown, host: FunctionHost): Promise<void> {
  const db = asService(host)
  const p_job_id = readText(readObject(payload).job_id, '')
  const { missing } = sendingState(host)
  // Without the means to send, the job fails with that reason and the handler ends normally,
  // before anything is prepared.
  if (missing) {
    dataOf(await db.rpc('heraldo_fail_job', { p_job_id, p_reason: missing }))
    return
  }
  // Prepares piece by piece until the answer is falsy; the status is read after that, so that a
  // change made during the preparation counts.
  while (dataOf(await db.rpc('heraldo_prepare_job', { p_job_id })));
  const job = dataOf(
    await db
      .from('heraldo_send_jobs')
      .select('status, heraldo_campaigns(workspace_id, subject, preheader, content)')
      .eq('id', p_job_id)
      .maybeSingle(),
  )
  // Begun already, or cancelled meanwhile.
  if (job?.status !== 'preparing') return
  const p_mailing = await campaignMailing(host, job.heraldo_campaigns)
  dataOf(await db.rpc('heraldo_begin_job', { p_job_id, p_mailing }))
}
