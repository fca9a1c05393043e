import { useQuery } from '@tanstack/react-query'
import { supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { tableQuery } from '#core/data/queries.ts'
import { Skeleton } from '#core/ui/Skeleton.tsx'
import { useInlineDatabase } from '../useInlineDatabase.ts'
import { RowPropertiesPanel } from './RowPropertiesPanel.tsx'

/** The row that goes on on a page. */
const rowOfPage = (pageId: string) =>
  tableQuery({
    key: ['row-of-page', pageId],
    tables: ['database_rows'],
    read: async (signal) =>
      dataOf(
        await supabase
          .from('database_rows')
          .select('id, database_id')
          .eq('page_id', pageId)
          .abortSignal(signal)
          .maybeSingle(),
      ),
  })

interface RowPagePropertiesProps {
  pageId: string
  canEdit: boolean
}

/** What the table says of a row, at the top of the row's own page. */
export function RowPageProperties({ pageId, canEdit }: RowPagePropertiesProps) {
  const { data: row } = useQuery(rowOfPage(pageId))
  return row ? <LoadedRow databaseId={row.database_id} rowId={row.id} canEdit={canEdit} /> : null
}

interface LoadedRowProps {
  databaseId: string
  rowId: string
  canEdit: boolean
}

function LoadedRow({ databaseId, rowId, canEdit }: LoadedRowProps) {
  const table = useInlineDatabase(databaseId)
  const row = table.rows.find(({ id }) => id === rowId)
  if (!row) return table.isComplete ? null : <Skeleton className="mb-6 h-32 w-full" />
  return (
    <section aria-label="Properties" className="mb-6 border-b pb-4">
      <RowPropertiesPanel
        row={row}
        // The title is the page's own.
        properties={table.properties.filter(({ is_title }) => !is_title)}
        linked={table.linked}
        canEdit={canEdit}
        onUpdateCell={(id, value) => table.changeCell(rowId, id, value)}
        onUpdateOptions={(property, patch) => void table.changeOptions(property, patch)}
      />
    </section>
  )
}
