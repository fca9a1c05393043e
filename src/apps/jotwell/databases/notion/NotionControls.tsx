import { useQuery } from '@tanstack/react-query'
import { Ellipsis, Link2, Unlink } from 'lucide-react'
import { useState } from 'react'
import { supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { write } from '#core/data/write.ts'
import { IconButton } from '#core/ui/IconButton.tsx'
import { DropdownMenu, MenuItem } from '#core/ui/Menu.tsx'
import { NotionLinkDialog } from './NotionLinkDialog.tsx'
import { NotionSyncButton } from './NotionSyncButton.tsx'
import { notionLink } from './notionLink.ts'

interface NotionControlsProps {
  databaseId: string
  canEdit: boolean
  synced: () => void
}

/** Links a table to one in Notion, syncs it, and parts them again. */
export function NotionControls({ databaseId, canEdit, synced }: NotionControlsProps) {
  const { data: link } = useQuery(notionLink(databaseId))
  const [isLinking, setLinking] = useState(false)
  if (!canEdit) return null
  const unlink = () =>
    write({
      run: async () =>
        dataOf(
          await supabase
            .from('notion_database_links')
            .delete()
            .eq('database_id', databaseId)
            .select('database_id')
            .single(),
        ),
      changes: ['notion_database_links'],
      success: 'The table no longer follows Notion. Its rows stay.',
      failure: 'The table could not be unlinked',
    })
  return (
    <>
      <NotionSyncButton databaseId={databaseId} synced={synced} />
      <DropdownMenu
        align="end"
        trigger={<IconButton icon={Ellipsis} size="icon-sm" label="More about this table" />}
      >
        {link ? (
          <MenuItem icon={Unlink} onClick={() => void unlink()}>
            Unlink from Notion
          </MenuItem>
        ) : (
          <MenuItem icon={Link2} onClick={() => setLinking(true)}>
            Link to Notion…
          </MenuItem>
        )}
      </DropdownMenu>
      {isLinking && (
        <NotionLinkDialog
          databaseId={databaseId}
          onLinked={synced}
          onClose={() => setLinking(false)}
        />
      )}
    </>
  )
}
