/*
 * Lists the tags of a workspace with the number of readers who carry each, and renames, merges or
 * deletes them. A tag has no id here: its name identifies the row, the commands and the change
 * itself. Renaming, merging and deleting all run through changeTag and differ only in the target,
 * which is a new name, the name of another tag, or undefined. The rename dialog is open as long as
 * the state holds the name of a tag.
 */
import { useQuery } from '@tanstack/react-query'
import { PenLine, Tag, Trash } from 'lucide-react'
import { useState } from 'react'
import { callDatabase } from '#core/data/functions.ts'
import { tableQuery } from '#core/data/queries.ts'
import { write } from '#core/data/write.ts'
import type { Command } from '#core/ui/commands.ts'
import { confirm } from '#core/ui/confirm.tsx'
import { type Column, DataTable } from '#core/ui/DataTable.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { Input } from '#core/ui/Input.tsx'
import { counted, writeFigure } from '#core/ui/notation.ts'
import { useMarketing } from '../parts/useMarketing.ts'

interface ReaderTag {
  name: string
  subscriber_count: number
}

/**
 * Without a workspace the query is disabled, and null holds its place in the key.
 */
const tagsOf = (workspaceId: string | undefined) =>
  tableQuery<ReaderTag[]>({
    key: ['heraldo-tags', workspaceId ?? null],
    tables: ['heraldo_subscribers'],
    enabled: Boolean(workspaceId),
    read: () => callDatabase('heraldo_tags', { p_workspace_id: workspaceId ?? '' }),
  })

/** Part after part, so that nobody else waits for a tag that thousands carry. */
const changeTag = (workspaceId: string, from: string, to: string | undefined, success: string) =>
  write({
    run: async () => {
      const change = { p_workspace_id: workspaceId, p_from: from, p_to: to }
      // The same call is repeated until its answer is no longer above 0. This relies on changed
      // readers no longer carrying the old tag, so a tag must not be renamed to itself; the
      // dialog's canSubmit sees to that. If a call fails midway, the readers changed before it
      // keep the new state.
      while ((await callDatabase('heraldo_change_tag', change)) > 0);
    },
    changes: ['heraldo_subscribers'],
    success,
  })

const columns: Column<ReaderTag>[] = [
  { id: 'name', header: 'Tag', sort: ({ name }) => name, cell: ({ name }) => `#${name}` },
  {
    id: 'count',
    header: 'Readers',
    align: 'right',
    width: 120,
    // Sorts by the number itself: as text, "1,000" would come before "20".
    sort: ({ subscriber_count }) => subscriber_count,
    cell: ({ subscriber_count }) => writeFigure(subscriber_count),
  },
]

/** The tags that readers carry: to rename, to join, to take away. */
export default function TagManager() {
  const { workspaceId, canEdit } = useMarketing()
  const query = useQuery(tagsOf(workspaceId))
  const [renamed, setRenamed] = useState<string>()
  // Offered only to those who can edit. Opening a row leads to the same dialog as the first
  // command.
  const commandsOf = ({ name, subscriber_count }: ReaderTag): Command[] => [
    {
      id: `tag.rename.${name}`,
      label: 'Rename or merge',
      icon: PenLine,
      run: () => setRenamed(name),
    },
    {
      id: `tag.remove.${name}`,
      label: 'Delete',
      icon: Trash,
      destructive: true,
      run: async () => {
        const agreed = await confirm({
          title: `Delete “${name}”?`,
          description: `${counted(subscriber_count, 'reader')} lose it. The readers stay.`,
          confirmLabel: 'Delete',
          destructive: true,
        })
        if (agreed && workspaceId) await changeTag(workspaceId, name, undefined, 'Tag deleted')
      },
    },
  ]
  return (
    <>
      <DataTable
        label="Tags"
        columns={columns}
        rows={query.data}
        query={query}
        fill
        rowId={({ name }) => name}
        onOpen={canEdit ? ({ name }) => setRenamed(name) : undefined}
        rowCommands={canEdit ? commandsOf : undefined}
        empty={
          <EmptyState
            icon={Tag}
            title="No tags yet"
            description="Give readers tags when you import or edit them, and segments can find them."
          />
        }
      />
      {renamed !== undefined && workspaceId && (
        <RenameDialog
          name={renamed}
          known={query.data ?? []}
          onRename={(to) => changeTag(workspaceId, renamed, to, 'Tag renamed')}
          onClose={() => setRenamed(undefined)}
        />
      )}
    </>
  )
}

interface RenameDialogProps {
  name: string
  known: readonly ReaderTag[]
  onRename: (to: string) => Promise<void>
  onClose: () => void
}

function RenameDialog({ name, known, onRename, onClose }: RenameDialogProps) {
  const [to, setTo] = useState(name)
  // The trimmed text is compared, so " vip " finds the tag vip and the button says "Merge". The
  // tag's own name is excepted, because it is in the list as well and would otherwise pass for a
  // merge at once.
  const isKnown = to.trim() !== name && known.some((tag) => tag.name === to.trim())
  return (
    <FormDialog
      title={`Rename “${name}”`}
      submitLabel={isKnown ? 'Merge' : 'Rename'}
      size="sm"
      canSubmit={to.trim() !== '' && to.trim() !== name}
      onSubmit={() => onRename(to.trim())}
      onClose={onClose}
    >
      <Field
        label="New name"
        help={
          isKnown ? 'This tag exists: both become one.' : 'The name of another tag joins the two.'
        }
      >
        <Input value={to} onValueChange={setTo} />
      </Field>
    </FormDialog>
  )
}
