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
  const [settings, usual] = await Promise.all([
    db.from('heraldo_settings').select().eq('workspace_id', campaign.workspace_id).maybeSingle(),
    db
      .from('heraldo_sender_identities')
      .select()
      .eq('workspace_id', campaign.workspace_id)
      .eq('is_default', true)
      .maybeSingle(),
  ])
  const data = dataOf(settings)
  const sender = dataOf(usual)
  return {
    from_name: sender?.from_name || data?.sender_name || data?.company_name || null,
    from_email: sender?.from_email || data?.sender_email || null,
    reply_to: (sender ? sender.reply_to_email : data?.reply_to) || null,
    subject: campaign.subject ?? '',
    ...(await embedPictures(host, renderEmailHtml(campaign))),
    footer: [data?.company_name, data?.company_address].filter(Boolean).join('\n') || null,
  }
}
