import { useQuery } from '@tanstack/react-query'
import { Trash2 } from 'lucide-react'
import { supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { write } from '#core/data/write.ts'
import { Button } from '#core/ui/Button.tsx'
import { confirm } from '#core/ui/confirm.tsx'
import type { Page } from './pageTree.ts'
import { restorePage } from './restorePage.ts'
import { ShelvedPages } from './ShelvedPages.tsx'
import { useJotwell } from './useJotwell.ts'
import { trashedPages } from './usePageTree.ts'

async function remove({ id, title }: Page) {
  const isMeant = await confirm({
    title: `Delete “${title}” for good?`,
    description: 'The pages and tables below it go with it. This can’t be undone.',
    confirmLabel: 'Delete',
    destructive: true,
  })
  if (!isMeant) return
  await write({
    run: async () => {
      dataOf(await supabase.from('pages').delete().eq('id', id).select('id').single())
    },
    changes: ['pages', 'page_references', 'databases', 'database_properties', 'database_rows'],
    success: 'Page deleted',
    failure: 'Failed to delete page',
  })
}

export default function TrashView() {
  const { workspaceId, canEdit } = useJotwell()
  return (
    <ShelvedPages
      query={useQuery(trashedPages(workspaceId))}
      icon={Trash2}
      emptyTitle="The trash is empty"
      emptyText="Pages that you delete stay here until you delete them for good."
      timeOf={({ deleted_at }) => deleted_at}
      actions={(page) =>
        canEdit && (
          <>
            <Button variant="outline" size="sm" onClick={() => restorePage(page)}>
              Restore
            </Button>
            <Button
              variant="ghost"
              size="sm"
              className="text-destructive"
              onClick={() => remove(page)}
            >
              Delete
            </Button>
          </>
        )
      }
    />
  )
}
