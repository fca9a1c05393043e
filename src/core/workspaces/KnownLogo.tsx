import { useQuery } from '@tanstack/react-query'
import { supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { tableQuery } from '#core/data/queries.ts'
import { useSignedStorageUrl } from '#core/files/useSignedStorageUrl.ts'
import { Button } from '#core/ui/Button.tsx'
import { toast } from '#core/ui/toast.tsx'

/** The logo on the books of the workspace's first company that has one, or else on its agreements. */
const knownLogo = (workspaceId: string) =>
  tableQuery<string | null>({
    key: ['known-logo', workspaceId],
    tables: ['ledgra_companies', 'inkseal_branding'],
    read: async (signal) => {
      const [books, agreements] = await Promise.all([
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
      ])
      return dataOf(books)?.[0]?.logo_url || dataOf(agreements)?.[0]?.logo_url || null
    },
  })

interface KnownLogoProps {
  workspaceId: string
  /** Gets the picture as if it had been chosen from the disk. */
  onFile: (file: File) => unknown
}

/** Stands where an app begins without a logo, and proposes the one that another app has already. */
export function KnownLogo({ workspaceId, onFile }: KnownLogoProps) {
  const { data } = useQuery(knownLogo(workspaceId))
  const { url } = useSignedStorageUrl(data ? { url: data } : null)
  if (!url) return null
  const take = async () => {
    try {
      const response = await fetch(url, { credentials: 'omit' })
      if (!response.ok) throw new Error(response.statusText)
      const picture = await response.blob()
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
