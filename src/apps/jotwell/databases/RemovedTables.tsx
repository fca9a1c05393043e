import { useQuery } from '@tanstack/react-query'
import type { Editor } from '@tiptap/core'
import { TableProperties } from 'lucide-react'
import { supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { callDatabase } from '#core/data/functions.ts'
import { tableQuery } from '#core/data/queries.ts'
import { write } from '#core/data/write.ts'
import { Button } from '#core/ui/Button.tsx'
import { confirm } from '#core/ui/confirm.tsx'

const removedTables = (pageId: string, revision: number) =>
  tableQuery({
    key: ['removed-tables', pageId, revision],
    tables: ['databases'],
    read: () => callDatabase('tables_off_page', { p_page_id: pageId }),
  })

interface RemovedTablesProps {
  pageId: string
  /** Which text of the page is stored. */
  revision: number
  editor: Editor
}

/** Tables whose block was deleted from the text. Their rows stay until someone deletes them here. */
export function RemovedTables({ pageId, revision, editor }: RemovedTablesProps) {
  const { data = [] } = useQuery({
    ...removedTables(pageId, revision),
    placeholderData: (before) => before,
  })
  if (data.length === 0) return null
  const remove = async (id: string, name: string, rows: string) => {
    const isSure = await confirm({
      title: `Delete “${name}” for good?`,
      description: `It has ${rows}. They can’t be brought back.`,
      confirmLabel: 'Delete table',
    })
    if (!isSure) return
    await write({
      run: async () =>
        dataOf(await supabase.from('databases').delete().eq('id', id).select('id').single()),
      changes: ['databases'],
      failure: 'The table could not be deleted',
    }).catch(() => {})
  }
  const putBack = (databaseId: string) =>
    editor.commands.insertContentAt(editor.state.doc.content.size, [
      { type: 'inlineDatabase', attrs: { databaseId } },
      { type: 'paragraph' },
    ])
  return (
    <ul aria-label="Tables taken out of the text" className="mb-3 border-t pt-2">
      {data.map(({ id, name, row_count }) => {
        const rows = row_count === 1 ? '1 row' : `${row_count} rows`
        return (
          <li key={id} className="flex items-center gap-2 text-muted-foreground">
            <TableProperties aria-hidden className="size-4 shrink-0" />
            <span className="min-w-0 flex-1 truncate">
              “{name}” with {rows} was taken out of the text.
            </span>
            <Button variant="ghost" size="sm" onClick={() => putBack(id)}>
              Put back
            </Button>
            <Button variant="ghost" size="sm" onClick={() => void remove(id, name, rows)}>
              Delete
            </Button>
          </li>
        )
      })}
    </ul>
  )
}
