/*
 * Shows the data room's documents in a table, from which they can be opened, edited, given a new
 * version or deleted. The room query supplies the rows, and the changes go through the room
 * module's functions or the document dialog. Two pieces of state steer this: `edited` decides
 * whether the dialog is open and for what, and `replaced` remembers the row for which a file is
 * being picked. Writing needs the right to edit and a round that is not a sample.
 */
import { Eye, FileUp, FolderLock, Pencil, RefreshCw, Trash2 } from 'lucide-react'
import { useMemo, useRef, useState } from 'react'
import { Badge } from '#core/ui/Badge.tsx'
import { Button } from '#core/ui/Button.tsx'
import type { Command } from '#core/ui/commands.ts'
import { confirm } from '#core/ui/confirm.tsx'
import { type Column, DataTable } from '#core/ui/DataTable.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { useNotation } from '#core/ui/notation.ts'
import { Toolbar } from '#core/ui/Page.tsx'
import { toast } from '#core/ui/toast.tsx'
import { formatFileSize } from '#lib/fileSize.ts'
import { documentCategories, fileProblem } from '#lib/fundraising/room.ts'
import { useFundraiseState } from '../records/fundraise.ts'
import { accessLooks } from './accessLooks.ts'
import { DocumentDialog } from './DocumentDialog.tsx'
import { openDocument, type RoomDocumentRow, removeDocument, replaceFile, useRoom } from './room.ts'

/**
 * Kept outside the component so that the table gets the same function on each render.
 */
const rowId = ({ id }: RoomDocumentRow) => id

/** The files that investors review, and how each may be opened. */
export default function Documents() {
  const { workspaceId = '', activeRound, canEdit, isSample, investorOf } = useFundraiseState()
  const { query } = useRoom()
  const { figure, day } = useNotation()
  // Undefined keeps the dialog closed, "new" opens it for an upload, and a row opens it to change
  // that document.
  const [edited, setEdited] = useState<RoomDocumentRow | 'new'>()
  // One hidden file input serves all rows. It can't tell for which row it was opened, so
  // `replaced` keeps that.
  const picker = useRef<HTMLInputElement>(null)
  const [replaced, setReplaced] = useState<RoomDocumentRow>()
  const mayWrite = canEdit && !isSample
  // Memoised so that the columns keep their identity between renders; they change only with the
  // formatters or the investor lookup.
  const columns = useMemo(
    (): Column<RoomDocumentRow>[] => [
      {
        id: 'name',
        header: 'Document',
        width: 270,
        sort: ({ name }) => name,
        cell: ({ name, version }) => (
          <span className="flex min-w-0 items-center gap-2">
            <span className="truncate font-medium">{name}</span>
            {version > 1 && <Badge>v{version}</Badge>}
          </span>
        ),
      },
      {
        id: 'category',
        header: 'Category',
        width: 120,
        // Sorting goes by the stored key while the cell shows its label, so the order can differ
        // from the alphabetical order of the labels. A key without a label is shown as it is. The
        // access column sorts by its key too.
        sort: ({ category }) => category,
        cell: ({ category }) =>
          documentCategories[category as keyof typeof documentCategories] ?? category,
      },
      {
        id: 'access',
        header: 'Opens',
        width: 150,
        sort: ({ access }) => access,
        cell: ({ access }) => (
          <Badge tone={accessLooks[access].tone}>{accessLooks[access].label}</Badge>
        ),
      },
      {
        id: 'for',
        header: 'For',
        width: 180,
        // Open to everybody counts as infinity, above a list of any length. In ascending order,
        // documents for 0 and 2 investors come before one for all.
        sort: ({ accessLevel, allowedInvestorIds }) =>
          accessLevel === 'all' ? Number.POSITIVE_INFINITY : allowedInvestorIds.length,
        // Ids that no longer lead to an investor are skipped. If no name is left the joined text
        // is empty, and `||` turns it into "Nobody yet".
        cell: ({ accessLevel, allowedInvestorIds }) =>
          accessLevel === 'all'
            ? 'Everybody with a link'
            : allowedInvestorIds.flatMap((id) => investorOf(id)?.name ?? []).join(', ') ||
              'Nobody yet',
      },
      {
        id: 'views',
        header: 'Views',
        width: 80,
        align: 'right',
        sort: ({ viewCount }) => viewCount,
        cell: ({ viewCount }) => figure(viewCount),
      },
      {
        id: 'size',
        header: 'Size',
        width: 90,
        align: 'right',
        sort: ({ fileSize }) => fileSize,
        cell: ({ fileSize }) => formatFileSize(fileSize),
      },
      {
        id: 'updated',
        header: 'Updated',
        width: 120,
        sort: ({ updatedAt }) => updatedAt,
        cell: ({ updatedAt }) => day(updatedAt),
      },
    ],
    [figure, day, investorOf],
  )
  // The row's id is part of each command id, so the same command on two rows stays distinct.
  const commandsOf = (row: RoomDocumentRow): Command[] => [
    {
      id: `document.open.${row.id}`,
      label: 'Open',
      icon: Eye,
      run: () => openDocument(workspaceId, row),
    },
    {
      id: `document.edit.${row.id}`,
      label: 'Name and access',
      icon: Pencil,
      run: () => setEdited(row),
    },
    {
      id: `document.replace.${row.id}`,
      label: 'Upload a new version',
      icon: RefreshCw,
      // The row is stored before the picker opens. The input's change event comes only after the
      // user has chosen, and by then a render has given its handler the new `replaced`.
      run: () => {
        setReplaced(row)
        picker.current?.click()
      },
    },
    {
      id: `document.remove.${row.id}`,
      label: 'Delete',
      icon: Trash2,
      destructive: true,
      run: async () => {
        // Deletion waits for the answer, and without agreement nothing is called.
        const agreed = await confirm({
          title: `Delete “${row.name}”?`,
          description: 'The file goes at once, and with it the record of who opened it.',
          confirmLabel: 'Delete',
          destructive: true,
        })
        if (agreed) await removeDocument(workspaceId, row)
      },
    },
  ]
  // Someone without the right to edit can still open documents by their rows but gets no commands.
  // In a sample the rows don't open either.
  return (
    <>
      <Toolbar>
        <p className="text-muted-foreground">
          Investors open these by a link of their own, which you make under Investor Portal.
        </p>
        {mayWrite && (
          <Button size="sm" className="ml-auto" onClick={() => setEdited('new')}>
            <FileUp aria-hidden /> Upload
          </Button>
        )}
      </Toolbar>
      <input
        ref={picker}
        type="file"
        hidden
        onChange={({ target }) => {
          // With no file chosen this is undefined; no problem is then computed and neither branch
          // below runs.
          const [file] = target.files ?? []
          // The new file is held against the access its document already has, before anything is
          // uploaded. If there are several problems, the message shows the first.
          const problem = file && replaced && fileProblem(file.name, file.size, replaced.access)
          if (problem) {
            toast.error('The file stays as it is', { description: Object.values(problem)[0] })
          } else if (file && replaced) {
            void replaceFile({ workspaceId, roundId: activeRound.id, file }, replaced)
          }
          // Browsers fire no change event when the same file is picked twice in a row, so the
          // input is cleared after each choice. That lets a corrected file of the same name be
          // chosen again.
          target.value = ''
        }}
      />
      <DataTable
        label="Documents"
        columns={columns}
        rows={query.data}
        query={query}
        rowId={rowId}
        fill
        onOpen={isSample ? undefined : (row) => void openDocument(workspaceId, row)}
        rowCommands={mayWrite ? commandsOf : undefined}
        empty={
          <EmptyState
            icon={FolderLock}
            title="The data room is empty"
            description="Upload what investors will ask for: the deck, the financial model, the cap table."
            actionLabel={mayWrite ? 'Upload' : undefined}
            onAction={() => setEdited('new')}
          />
        }
      />
      {edited && (
        <DocumentDialog
          document={edited === 'new' ? undefined : edited}
          onClose={() => setEdited(undefined)}
        />
      )}
    </>
  )
}
