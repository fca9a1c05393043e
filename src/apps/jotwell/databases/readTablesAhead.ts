import { supabase } from '#core/data/client.ts'
import { queryClient } from '#core/data/queries.ts'
import { cellRows } from '#core/live/cellRows.ts'
import { keptRows } from '#core/live/useKeptList.ts'
import { readFilled } from '#lib/read.ts'
import type { RichDocument } from '#lib/richText/document.ts'
import { tableHead } from './tableRecords.ts'
import { databaseViews } from './views/viewRecords.ts'

/** Asks for the first tables of a page while its text is still being set up. */
export async function readTablesAhead(document: RichDocument | null): Promise<void> {
  const ids = (document?.content ?? [])
    .slice(0, 50)
    .flatMap(({ type, attrs }) =>
      type === 'inlineDatabase' ? (readFilled(attrs?.databaseId) ?? []) : [],
    )
  for (const id of ids.slice(0, 3)) {
    void queryClient.prefetchQuery(tableHead(id))
    void queryClient.prefetchQuery(databaseViews(id))
  }
  const userId = ids.length && (await supabase.auth.getSession()).data.session?.user.id
  if (!userId) return
  for (const id of ids.slice(0, 3)) {
    void queryClient.prefetchQuery(keptRows(cellRows, userId, id))
  }
}
