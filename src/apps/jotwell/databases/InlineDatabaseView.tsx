import { type NodeViewProps, NodeViewWrapper } from '@tiptap/react'
import { TableProperties } from 'lucide-react'
import { useState } from 'react'
import { LoadFailure } from '#core/ui/QueryView.tsx'
import { Skeleton } from '#core/ui/Skeleton.tsx'
import { readText } from '#lib/read.ts'
import { useJotwell } from '../pages/useJotwell.ts'
import { NotionControls } from './notion/NotionControls.tsx'
import { RowDetailModal } from './row/RowDetailModal.tsx'
import { InlineDatabaseTable } from './table/InlineDatabaseTable.tsx'
import { useInlineDatabase } from './useInlineDatabase.ts'
import { useTableView } from './view/useTableView.ts'
import { ViewBar } from './view/ViewBar.tsx'

/** A table within a page's text. */
export function InlineDatabaseView({ node, editor }: NodeViewProps) {
  const databaseId = readText(node.attrs.databaseId, '')
  return (
    <NodeViewWrapper className="not-prose my-3" contentEditable={false}>
      {databaseId ? (
        <LoadedDatabase key={databaseId} databaseId={databaseId} isEditable={editor.isEditable} />
      ) : (
        <Missing />
      )}
    </NodeViewWrapper>
  )
}

const Missing = () => (
  <p className="flex items-center gap-2 text-muted-foreground">
    <TableProperties aria-hidden className="size-4" /> This table isn’t here any more.
  </p>
)

function LoadedDatabase({ databaseId, isEditable }: { databaseId: string; isEditable: boolean }) {
  const table = useInlineDatabase(databaseId)
  const { canEdit } = useJotwell()
  const { view, change, search, setSearch, shown } = useTableView(databaseId, table)
  const [openRow, setOpenRow] = useState<string>()
  const { database, error, isLoading } = table
  if (isLoading && !error) return <Skeleton className="h-52 w-full" />
  if (error) {
    return (
      <LoadFailure title="The table could not be loaded." error={error} onRetry={table.reload} />
    )
  }
  if (!database) return <Missing />
  // What is added goes below the last row, so that one has to be known.
  const mayWrite = isEditable && canEdit && table.isComplete
  return (
    <section aria-label={database.name}>
      <header className="mb-1.5 flex items-center gap-2">
        <input
          key={database.name}
          aria-label="Table name"
          defaultValue={database.name}
          readOnly={!mayWrite}
          onBlur={({ target }) => {
            const name = target.value.trim()
            if (name && name !== database.name) void table.rename(name)
            else target.value = database.name
          }}
          onKeyDown={(event) => {
            if (event.key === 'Enter') event.currentTarget.blur()
          }}
          className="min-w-0 flex-1 truncate rounded-sm bg-transparent font-semibold text-base outline-none"
        />
        <ViewBar
          properties={table.properties}
          view={view}
          onChange={change}
          search={search}
          onSearch={setSearch}
          canEdit={mayWrite}
        />
        <NotionControls databaseId={databaseId} canEdit={mayWrite} synced={table.reload} />
      </header>
      <InlineDatabaseTable
        table={shown}
        view={{ ...view, onChange: change }}
        canEdit={mayWrite}
        onOpenRow={setOpenRow}
      />
      <RowDetailModal
        table={table}
        rowId={openRow}
        canEdit={mayWrite}
        onClose={() => setOpenRow(undefined)}
      />
    </section>
  )
}
