import { useQuery } from '@tanstack/react-query'
import { supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { tableQuery } from '#core/data/queries.ts'
import { drawAnew } from '#core/files/drawAnew.ts'
import { readPicture } from '#core/files/readPicture.ts'
import { svgAddress } from '#core/files/svgAddress.ts'
import { useSignedStorageUrl } from '#core/files/useSignedStorageUrl.ts'
import { Button } from '#core/ui/Button.tsx'
import { toast } from '#core/ui/toast.tsx'
import { readFilled, readObject } from '#lib/read.ts'
import { useWorkspace } from './WorkspaceProvider.tsx'
import { companyNameOf } from './workspaces.ts'

/** The mark that the workspace had drawn and made its own. */
async function drawnLogo(workspaceId: string, signal: AbortSignal): Promise<string | null> {
  const setting = await supabase
    .from('app_settings')
    .select('value')
    .eq('key', `emblaro_active_brand_logo:${workspaceId}`)
    .abortSignal(signal)
    .maybeSingle()
  const id = readFilled(readObject(dataOf(setting)?.value).logo_id)
  if (!id) return null
  const logo = await supabase
    .from('emblaro_logos')
    .select('svg_code')
    .eq('id', id)
    .abortSignal(signal)
    .maybeSingle()
  const drawing = dataOf(logo)?.svg_code
  return drawing ? svgAddress(drawing) : null
}

/**
 * The workspace's own logo, or else the one on the books of its first company that has one, on its agreements,
 * or among the fetched brands under the company's name.
 */
const knownLogo = (workspaceId: string, companyName: string) =>
  tableQuery<string | null>({
    key: ['known-logo', workspaceId, companyName],
    tables: [
      'app_settings',
      'emblaro_logos',
      'ledgra_companies',
      'inkseal_branding',
      'retrivo_brands',
    ],
    read: async (signal) => {
      const [drawn, books, agreements, brands] = await Promise.all([
        drawnLogo(workspaceId, signal),
        supabase
          .from('ledgra_companies')
          .select('logo_url')
          .eq('workspace_id', workspaceId)
          .neq('logo_url', '')
          .is('settings->demo', null)
          .order('created_at')
          .order('id')
          .limit(1)
          .abortSignal(signal),
        supabase
          .from('inkseal_branding')
          .select('logo_url')
          .eq('workspace_id', workspaceId)
          .abortSignal(signal),
        supabase
          .from('retrivo_brands')
          .select('logo_url')
          .eq('workspace_id', workspaceId)
          .eq('name', companyName)
          .not('logo_url', 'is', null)
          .order('id')
          .limit(1)
          .abortSignal(signal),
      ])
      return (
        drawn ||
        dataOf(books)?.[0]?.logo_url ||
        dataOf(agreements)?.[0]?.logo_url ||
        dataOf(brands)?.[0]?.logo_url ||
        null
      )
    },
  })

interface KnownLogoProps {
  workspaceId: string
  /** Gets the picture as if it had been chosen from the disk. */
  onFile: (file: File) => unknown
}

/** Stands where an app begins without a logo, and proposes the one that another app has already. */
export function KnownLogo({ workspaceId, onFile }: KnownLogoProps) {
  const companyName = companyNameOf(useWorkspace().currentWorkspace)
  const { data } = useQuery(knownLogo(workspaceId, companyName))
  const { url } = useSignedStorageUrl(data ? { url: data } : null)
  if (!url) return null
  const take = async () => {
    try {
      const found = await readPicture(url, workspaceId)
      // Letters and printed pages show no drawings.
      const picture = found.type.startsWith('image/svg') ? await drawAnew(found, 512) : found
      await onFile(new File([picture], 'logo', { type: picture.type }))
    } catch {
      toast.error('The logo could not be read. Choose it from your files.')
    }
  }
  return (
    <Button variant="outline" size="sm" className="h-auto self-start py-1.5" onClick={take}>
      <img src={url} alt="" className="h-6 w-16 shrink-0 rounded-sm bg-white object-contain" />
      Use the logo from your other apps
    </Button>
  )
}
