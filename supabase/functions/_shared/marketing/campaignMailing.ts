/*
 * Gathers what a mailing needs from a campaign: three lookups for its workspace run at once, the
 * campaign is rendered to HTML, and its pictures are embedded before all parts are merged into one
 * object. Without a settings row the footer merely lacks the address; with neither company nor
 * address it is null.
 */
import { renderEmailHtml } from '#lib/marketing/emailHtml.ts'
import { asService } from '../clients.ts'
import { dataOf } from '../dataOf.ts'
import type { FunctionHost } from '../host.ts'
import { embedPictures } from './embedPictures.ts'

interface CampaignContent {
  workspace_id: string
  subject: string | null
  preheader: string | null
  content: unknown
}

/** A campaign as the sender takes it: who writes, what, and from where. */
export async function campaignMailing(host: FunctionHost, campaign: CampaignContent) {
  const db = asService(host)
  const of = { p_workspace_id: campaign.workspace_id }
  const [settings, sender, company] = await Promise.all([
    db.from('heraldo_settings').select().eq('workspace_id', campaign.workspace_id).maybeSingle(),
    db.rpc('heraldo_sender', of).single(),
    db.rpc('heraldo_company', of),
  ])
  const data = dataOf(settings)
  return {
    ...dataOf(sender),
    subject: campaign.subject ?? '',
    ...(await embedPictures(host, renderEmailHtml(campaign))),
    footer: [dataOf(company), data?.company_address].filter(Boolean).join('\n') || null,
  }
}
