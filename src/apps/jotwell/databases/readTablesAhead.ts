import { queryClient } from '#core/data/queries.ts'
import { readFilled } from '#lib/read.ts'
import type { RichDocument } from '#lib/richText/document.ts'
import { firstRows, tableHead, tableRows } from './tableRecords.ts'
import { databaseViews } from './views/viewRecords.ts'

/** Asks for the first tables of a page while its text is still being set up. */
export function readTablesAhead(document: RichDocument | null): void {
  const ids = (document?.content ?? [])
    .slice(0, 50)
    .flatMap(({ type, attrs }) =>
      type === 'inlineDatabase' ? (readFilled(attrs?.databaseId) ?? []) : [],
    )
  for (const id of ids.slice(0, 3)) {
    void queryClient.prefetchQuery(tableHead(id))
    void queryClient.prefetchQuery(databaseViews(id))
    if (!queryClient.getQueryData(tableRows(id).queryKey)) {
      void queryClient.prefetchQuery(firstRows(id, true))
    }
  }
}
