import { readObject, readText } from '#lib/read.ts'
import { asService } from '../clients.ts'
import { dataOf } from '../dataOf.ts'
import type { FunctionHost } from '../host.ts'
import { campaignMailing } from '../marketing/campaignMailing.ts'
import { runAutomation } from '../marketing/runAutomation.ts'
import { sendingState } from '../marketing/sendingState.ts'
import type { DueHandlers } from './handlers.ts'
import { mailMarketingNotices } from './mailMarketingNotices.ts'

export const heraldoHandlers: DueHandlers = {
  'heraldo-send': beginCampaign,
  'heraldo-daily': async (payload, host) => {
    const db = asService(host)
    const p_workspace_id = readText(readObject(payload).workspace_id, '')
    let p_after: string | null = '00000000-0000-0000-0000-000000000000'
    while (p_after) {
      p_after = dataOf(await db.rpc('heraldo_score_readers', { p_workspace_id, p_after }))
    }
    while (dataOf(await db.rpc('heraldo_daily', { p_workspace_id })));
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

/** Settles what a campaign says and who gets it, then lets its letters go. */
async function beginCampaign(payload: unknown, host: FunctionHost): Promise<void> {
  const db = asService(host)
  const p_job_id = readText(readObject(payload).job_id, '')
  const { missing } = sendingState(host)
  if (missing) {
    dataOf(await db.rpc('heraldo_fail_job', { p_job_id, p_reason: missing }))
    return
  }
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
