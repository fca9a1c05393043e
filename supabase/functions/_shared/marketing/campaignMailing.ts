import { renderEmailHtml } from '#lib/marketing/emailHtml.ts'
import type { Client } from '../clients.ts'

interface CampaignContent {
  workspace_id: string
  subject: string | null
  preheader: string | null
  content: unknown
}

/** A campaign as the sender takes it: who writes, what, and from where. */
export async function campaignMailing(db: Client, campaign: CampaignContent) {
  const { data, error } = await db
    .from('heraldo_settings')
    .select()
    .eq('workspace_id', campaign.workspace_id)
    .maybeSingle()
  if (error) throw error
  return {
    from_name: data?.sender_name || data?.company_name || null,
    from_email: data?.sender_email || null,
    reply_to: data?.reply_to || null,
    subject: campaign.subject ?? '',
    html: renderEmailHtml(campaign),
    footer: [data?.company_name, data?.company_address].filter(Boolean).join('\n') || null,
  }
}
