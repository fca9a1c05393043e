import { Star } from 'lucide-react'
import { type ReactNode, useEffect, useMemo, useState } from 'react'
import { useFrame } from '#core/frame/useFrame.ts'
import { type Column, DataTable } from '#core/ui/DataTable.tsx'
import { writeFigure } from '#core/ui/notation.ts'
import type { QueryState } from '#core/ui/QueryView.tsx'
import { useRowSelection } from '#core/ui/useRowSelection.ts'
import { useWorkspace } from '#core/workspaces/WorkspaceProvider.tsx'
import { reaches } from '#core/workspaces/workspaces.ts'
import { timeAgo } from '#lib/relativeTime.ts'
import { statusOf } from '../records/documentStatuses.ts'
import { type ScrivanaDocument, titleOf } from '../records/documents.ts'
import type { ScrivanaFolder } from '../records/folders.ts'
import { documentCommands } from './documentCommands.ts'
import { MoveDialog } from './MoveDialog.tsx'
import { RenameDialog } from './RenameDialog.tsx'

interface DocumentTableProps {
  documents: ScrivanaDocument[] | undefined
  folders: readonly ScrivanaFolder[]
  query: Pick<QueryState<unknown>, 'error' | 'refetch'>
  empty: ReactNode
}

const rowId = ({ id }: ScrivanaDocument) => id

export function DocumentTable({ documents, folders, query, empty }: DocumentTableProps) {
  const { open } = useFrame()
  const { currentWorkspace } = useWorkspace()
  const canEdit = reaches(currentWorkspace?.role, 'editor')
  const selection = useRowSelection()
  const [renamed, setRenamed] = useState<ScrivanaDocument>()
  const [moved, setMoved] = useState<ScrivanaDocument[]>()
  const dialogs = { onRename: setRenamed, onMove: setMoved }

  const { selected, clear } = selection
  const hasSelection = selected.size > 0
  useEffect(() => {
    if (!hasSelection) return
    const end = (event: KeyboardEvent) => {
      // Whatever is open over the list closes first.
      if (event.key === 'Escape' && !event.defaultPrevented) clear()
    }
    window.addEventListener('keydown', end)
    return () => window.removeEventListener('keydown', end)
  }, [hasSelection, clear])

  const columns = useMemo((): Column<ScrivanaDocument>[] => {
    const names = new Map(folders.map(({ id, name }) => [id, name]))
    const now = new Date()
    return [
      {
        id: 'title',
        header: 'Title',
        sort: titleOf,
        cell: (document) => (
          <span className="flex items-center gap-2">
            <span dir="auto" className="truncate font-medium">
              {titleOf(document)}
            </span>
            {document.is_starred && (
              <Star aria-label="Starred" className="size-3.5 shrink-0 fill-warning text-warning" />
            )}
          </span>
        ),
      },
      {
        id: 'status',
        header: 'Status',
        width: 120,
        sort: ({ status }) => statusOf(status).label,
        cell: ({ status }) => (
          <span className="flex items-center gap-2">
            <span aria-hidden className={`size-2 rounded-full ${statusOf(status).dot}`} />
            {statusOf(status).label}
          </span>
        ),
      },
      {
        id: 'folder',
        header: 'Folder',
        width: 140,
        sort: ({ folder_id }) => names.get(folder_id ?? '') ?? '',
        cell: ({ folder_id }) => names.get(folder_id ?? ''),
      },
      {
        id: 'words',
        header: 'Words',
        width: 90,
        align: 'right',
        hidden: true,
        sort: ({ word_count }) => word_count,
        cell: ({ word_count }) => writeFigure(word_count),
      },
      {
        id: 'changed',
        header: 'Changed',
        width: 125,
        align: 'right',
        sort: ({ updated_at }) => updated_at,
        cell: ({ updated_at }) => timeAgo(updated_at, now),
      },
    ]
  }, [folders])

  return (
    <>
      <DataTable
        fill
        label="Documents"
        columns={columns}
        rows={documents}
        rowId={rowId}
        query={query}
        empty={empty}
        defaultSort={{ column: 'changed', direction: 'desc' }}
        onOpen={({ id }) => open(id)}
        selection={canEdit ? selection : undefined}
        rowCommands={canEdit ? (document) => documentCommands([document], dialogs) : undefined}
        selectionCommands={canEdit ? (rows) => documentCommands(rows, dialogs) : undefined}
      />
      {renamed && <RenameDialog document={renamed} onClose={() => setRenamed(undefined)} />}
      {moved && <MoveDialog documents={moved} onClose={() => setMoved(undefined)} />}
    </>
  )
}
