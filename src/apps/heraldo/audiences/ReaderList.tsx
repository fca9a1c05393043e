/*
 * Shows the readers of a workspace as a searchable table with a filter by audience, commands for
 * selected rows, an export and dialogs to add or import. Search text, audience and offset go
 * together into one `useReaders` query; its rows fill the table, and its total steers the count,
 * the export button and the pager. An offset belongs to one result set, so whatever changes the
 * search or the audience must also set it back to 0. Editing rights decide whether selecting,
 * adding and importing are offered, and opening a row leads to that reader's own address.
 */
import { ChevronLeft, ChevronRight, Download, Plus, Trash, Upload, Users } from 'lucide-react'
import { useDeferredValue, useState } from 'react'
import { useFrame } from '#core/frame/useFrame.ts'
import { Badge, StatusBadge } from '#core/ui/Badge.tsx'
import { Button } from '#core/ui/Button.tsx'
import type { Command } from '#core/ui/commands.ts'
import { confirm } from '#core/ui/confirm.tsx'
import { type Column, DataTable } from '#core/ui/DataTable.tsx'
import { writeDate } from '#core/ui/dayText.ts'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { useListState } from '#core/ui/keptInList.ts'
import { counted, writeFigure } from '#core/ui/notation.ts'
import { Toolbar } from '#core/ui/Page.tsx'
import { SearchField } from '#core/ui/SearchField.tsx'
import { Select } from '#core/ui/Select.tsx'
import { plural } from '#lib/text.ts'
import { useMarketing } from '../parts/useMarketing.ts'
import {
  addToAudience,
  audiences,
  type Reader,
  readers,
  readersPerPage,
  useReaders,
} from '../records/audiences.ts'
import { exportReaders } from './exportReaders.ts'
import { ImportReadersDialog } from './ImportReadersDialog.tsx'
import { ReaderDialog } from './ReaderDialog.tsx'

/**
 * The order of the checks decides: someone who unsubscribed and also bounced hard reads
 * "Unsubscribed". A bounce of another type changes nothing here, so that reader still shows as
 * "Subscribed". `as const` keeps each tone a literal type instead of a plain string.
 */
const stateOf = ({ unsubscribed_at, bounce_type }: Reader) =>
  unsubscribed_at
    ? ({ label: 'Unsubscribed', tone: 'neutral' } as const)
    : bounce_type === 'hard'
      ? ({ label: 'Unreachable', tone: 'destructive' } as const)
      : ({ label: 'Subscribed', tone: 'success' } as const)

const columns: Column<Reader>[] = [
  { id: 'email', header: 'Email', minWidth: 200, cell: ({ email }) => email },
  {
    id: 'name',
    header: 'Name',
    minWidth: 120,
    // Dropping empty parts before joining keeps a lone last name free of a leading space; with
    // neither name the cell stays blank.
    cell: ({ first_name, last_name }) => [first_name, last_name].filter(Boolean).join(' '),
  },
  {
    id: 'state',
    header: 'Status',
    width: 130,
    cell: (row) => <StatusBadge tone={stateOf(row).tone}>{stateOf(row).label}</StatusBadge>,
  },
  {
    id: 'tags',
    header: 'Tags',
    // Two tags at most are drawn and the rest are counted: five tags give two badges and "+3".
    cell: ({ tags }) => (
      <span className="flex gap-1">
        {tags.slice(0, 2).map((tag) => (
          <Badge key={tag} className="min-w-8 shrink">
            {tag}
          </Badge>
        ))}
        {tags.length > 2 && <span className="text-muted-foreground">+{tags.length - 2}</span>}
      </span>
    ),
  },
  {
    id: 'since',
    header: 'Since',
    width: 120,
    cell: ({ subscribed_at }) => writeDate(subscribed_at),
  },
]

/** Everyone whom the workspace writes to, a page at a time. */
export default function ReaderList() {
  const { workspaceId, canEdit } = useMarketing()
  const { open } = useFrame()
  const lists = audiences.useList(workspaceId).rows
  // The empty string means "no filter" for both values, which is what the empty state further down
  // tests to tell "nothing found" from "nothing there yet".
  const [search, setSearch] = useListState('search', '')
  const [audienceId, setAudienceId] = useListState('audienceId', '')
  // This is the zero-based place of the first row shown, not a page number; the pager moves it by
  // `readersPerPage`.
  const [from, setFrom] = useState(0)
  const [dialog, setDialog] = useState<'add' | 'import'>()
  // Typing stays quick because the field shows `search` at once while the query gets the deferred
  // text in a later render. The offset is not deferred, so the old text may briefly be asked for
  // with offset 0. An empty audience id becomes `undefined`, so that no audience is asked for.
  const query = useReaders(workspaceId, {
    search: useDeferredValue(search),
    audienceId: audienceId || undefined,
    from,
  })
  // Before the first answer this is 0, which disables the export and hides the pager. The written
  // count checks `query.data` itself, so it stays blank then instead of claiming zero readers.
  const total = query.data?.total ?? 0

  // Built anew for the selected rows: one command for each audience, then the deletion. The
  // audience's id is part of the command's id, so two audiences with the same name still give
  // distinct commands.
  const selectionCommands = (rows: Reader[]): Command[] => [
    ...lists.map((list) => ({
      id: `readers.to.${list.id}`,
      label: `Add to ${list.name}`,
      icon: Users,
      run: () =>
        addToAudience(
          list,
          rows.map(({ id }) => id),
        ),
    })),
    {
      id: 'readers.remove',
      label: 'Delete',
      icon: Trash,
      destructive: true,
      // Nothing is removed until the question has been agreed to. `removeMany` gets the whole rows
      // rather than their ids, since `nameOf` reads the email from them.
      run: async () => {
        const agreed = await confirm({
          title: `Delete ${plural(rows.length, 'reader')}?`,
          description: 'Whoever unsubscribed stays so, also when they are imported again.',
          confirmLabel: 'Delete',
          destructive: true,
        })
        if (agreed) await readers.removeMany(rows, { noun: 'reader', nameOf: ({ email }) => email })
      },
    },
  ]

  // The pager appears only when the total exceeds one page. With 50 a page, 120 readers and an
  // offset of 100 it reads "101 to 120", and "Next page" is disabled because 150 is not below 120.
  return (
    <>
      <Toolbar>
        <SearchField
          label="Search readers"
          value={search}
          onValueChange={(text) => {
            // React batches both changes into one render. Without the reset, someone at offset 100
            // whose new search finds 30 readers would ask for rows past the end, and the pager
            // would be hidden if those 30 fit on one page.
            setSearch(text)
            setFrom(0)
          }}
        />
        <Select
          aria-label="Audience"
          className="w-44"
          value={audienceId}
          onValueChange={(id) => {
            setAudienceId(id)
            setFrom(0)
          }}
          options={[
            { value: '', label: 'Everyone' },
            ...lists.map(({ id, name }) => ({ value: id, label: name })),
          ]}
        />
        <span className="text-muted-foreground">{query.data && counted(total, 'reader')}</span>
        <div className="ml-auto flex items-center gap-2">
          <Button
            variant="outline"
            disabled={total === 0}
            onClick={() => workspaceId && exportReaders(workspaceId)}
          >
            <Download aria-hidden /> Export
          </Button>
          {canEdit && (
            <>
              <Button variant="outline" onClick={() => setDialog('import')}>
                <Upload aria-hidden /> Import
              </Button>
              <Button onClick={() => setDialog('add')}>
                <Plus aria-hidden /> Add reader
              </Button>
            </>
          )}
        </div>
      </Toolbar>
      <DataTable
        label="Readers"
        columns={columns}
        rows={query.data?.readers}
        query={query}
        fill
        rowId={({ id }) => id}
        onOpen={({ id }) => open(`reader/${id}`)}
        selectionCommands={canEdit ? selectionCommands : undefined}
        empty={
          <EmptyState
            icon={Users}
            title={search || audienceId ? 'No readers found' : 'No readers yet'}
            description={
              search || audienceId
                ? undefined
                : 'Bring in a list from a file, or add them one by one.'
            }
            actionLabel={canEdit && !search && !audienceId ? 'Bring in readers' : undefined}
            onAction={() => setDialog('import')}
          />
        }
      />
      {total > readersPerPage && (
        <div className="flex shrink-0 items-center justify-end gap-2 text-muted-foreground">
          {`${writeFigure(from + 1)} to ${writeFigure(Math.min(from + readersPerPage, total))}`}
          <IconButton
            icon={ChevronLeft}
            label="Page before"
            disabled={from === 0}
            onClick={() => setFrom(from - readersPerPage)}
          />
          <IconButton
            icon={ChevronRight}
            label="Next page"
            disabled={from + readersPerPage >= total}
            onClick={() => setFrom(from + readersPerPage)}
          />
        </div>
      )}
      {dialog === 'import' && workspaceId && (
        <ImportReadersDialog workspaceId={workspaceId} onClose={() => setDialog(undefined)} />
      )}
      {dialog === 'add' && workspaceId && (
        <ReaderDialog workspaceId={workspaceId} onClose={() => setDialog(undefined)} />
      )}
    </>
  )
}
