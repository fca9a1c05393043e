import { readFilled } from '#lib/read.ts'
import { asService } from '../clients.ts'
import { dataOf } from '../dataOf.ts'
import { type FunctionHost, requiredEnv } from '../host.ts'
import type { LetterLook } from '../mail/letter.ts'

/** How a workspace's agreements look to those who sign them, or nothing while it has set nothing. */
export async function readBranding(host: FunctionHost, workspaceId: string) {
  const data = dataOf(
    await asService(host)
      .from('inkseal_branding')
      .select('*, workspaces (name)')
      .eq('workspace_id', workspaceId)
      .maybeSingle(),
  )
  if (!data) return undefined
  const company = data.company_name.trim() || data.workspaces.name
  const look: LetterLook = {
    company,
    logoUrl: publicAddress(host, data.logo_url),
    color: data.primary_color,
    fontFamily: data.font_family,
    radius: data.border_radius,
    hasBar: data.email_accent_bar,
    footer:
      [readFilled(data.email_footer), data.show_powered_by && 'Powered by Inkseal']
        .filter(Boolean)
        .join(' · ') || undefined,
  }
  return { ...data, company, look }
}

/** A logo lies in this backend's own store, which people outside reach by the public address. */
function publicAddress(host: FunctionHost, address: string | null): string | undefined {
  if (!address || !URL.canParse(address)) return undefined
  const url = new URL(address)
  const isHere = ['127.0.0.1', 'localhost', '[::1]'].includes(url.hostname)
  return isHere ? requiredEnv(host, 'PAGE_URL') + url.pathname : url.href
}

/** Who writes to signers: the company of the branding, else the workspace by its name. */
export async function senderOf(host: FunctionHost, workspaceId: string): Promise<string> {
  const branding = await readBranding(host, workspaceId)
  if (branding) return branding.company
  const { name } = dataOf(
    await asService(host).from('workspaces').select('name').eq('id', workspaceId).single(),
  )
  return name
}
