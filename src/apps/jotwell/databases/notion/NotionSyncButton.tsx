import { useQuery } from '@tanstack/react-query'
import { RefreshCw } from 'lucide-react'
import { queryClient } from '#core/data/queries.ts'
import { Button } from '#core/ui/Button.tsx'
import { writeMoment } from '#core/ui/dayText.ts'
import { Tooltip } from '#core/ui/Tooltip.tsx'
import { toast } from '#core/ui/toast.tsx'
import { useBusy } from '#core/ui/useBusy.ts'
import { notionLink, syncFromNotion } from './notionLink.ts'

interface NotionSyncButtonProps {
  databaseId: string
  /** Reads the table's columns and rows again. */
  synced?: () => void
}

export function NotionSyncButton({ databaseId, synced }: NotionSyncButtonProps) {
  const query = notionLink(databaseId)
  const { data: link } = useQuery(query)
  const [busy, run] = useBusy()
  if (!link) return null
  const sync = async (force: boolean) => {
    try {
      toast.success(await syncFromNotion(databaseId, force))
      const last_synced_at = new Date().toISOString()
      queryClient.setQueryData(query.queryKey, (held) => held && { ...held, last_synced_at })
      synced?.()
    } catch (error) {
      toast.error((error instanceof Error && error.message) || 'Sync failed')
    }
  }
  const { last_synced_at: time } = link
  return (
    <Tooltip
      content={
        time
          ? `Last synced ${writeMoment(time)} — shift-click for full re-sync`
          : 'Sync from Notion'
      }
    >
      <Button
        variant="ghost"
        size="sm"
        busy={busy}
        onClick={({ shiftKey }) => void run(() => sync(shiftKey))}
      >
        <RefreshCw aria-hidden /> Sync Notion
      </Button>
    </Tooltip>
  )
}
