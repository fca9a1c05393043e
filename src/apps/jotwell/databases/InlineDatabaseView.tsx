import { type NodeViewProps, NodeViewWrapper } from '@tiptap/react'
import { TableProperties } from 'lucide-react'
import { useState } from 'react'
import { LoadFailure } from '#core/ui/QueryView.tsx'
import { Skeleton } from '#core/ui/Skeleton.tsx'
import { readText } from '#lib/read.ts'
import { useJotwell } from '../pages/useJotwell.ts'
import { NotionControls } from './notion/NotionControls.tsx'
import { RowDetailModal } from './row/RowDetailModal.tsx'
import { useInlineDatabase } from './useInlineDatabase.ts'
import { useTableView } from './view/useTableView.ts'
import { ViewTools } from './view/ViewTools.tsx'
import { ShownView } from './views/ShownView.tsx'
import { ViewTabs } from './views/ViewTabs.tsx'

/** A table within a page's text. */
export function InlineDatabaseView({ node, editor }: NodeViewProps) {
  const databaseId = readText(node.attrs.databaseId, '')
  return (
    <NodeViewWrapper
      className="not-prose my-3 w-[max(100%,min(100cqw-6rem,50cqw+18rem))]"
      contentEditable={false}
    >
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
  const mayStore = isEditable && canEdit
  const { query, tabs, view, change, search, setSearch, shown } = useTableView(
    databaseId,
    table,
    mayStore,
  )
  const [openRow, setOpenRow] = useState<string>()
  const { database } = table
  const error = table.error ?? (query.data ? null : query.error)
  if ((table.isLoading || query.isPending) && !error) return <Skeleton className="h-52 w-full" />
  if (error) {
    const retry = () => Promise.all([table.reload(), query.refetch()])
    return <LoadFailure title="The table could not be loaded." error={error} onRetry={retry} />
  }
  if (!database) return <Missing />
  // What is added goes below the last row, so that one has to be known.
  const mayWrite = mayStore && table.isComplete
  return (
    <section
      aria-label={database.name}
      // A press beside its controls would give the focus, and the next keys, to the text.
      tabIndex={-1}
      className="outline-none"
      // The text around it would take the whole table along.
      onDragStart={(event) => event.preventDefault()}
    >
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
        className="mb-1 w-full truncate rounded-sm bg-transparent font-semibold text-base outline-none"
      />
      <header className="mb-1.5 flex items-center gap-2">
        <ViewTabs
          views={tabs.views}
          activeId={view.id}
          canEdit={mayStore}
          onSelect={tabs.select}
          onAdd={tabs.add}
          onRename={tabs.rename}
          onDuplicate={tabs.duplicate}
          onDelete={tabs.remove}
          onReorder={tabs.reorder}
        />
        <ViewTools
          properties={table.properties}
          view={view}
          onChange={change}
          search={search}
          onSearch={setSearch}
        />
        <NotionControls databaseId={databaseId} canEdit={mayWrite} synced={table.reload} />
      </header>
      <ShownView
        key={view.id}
        table={shown}
        view={view}
        onChange={change}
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
