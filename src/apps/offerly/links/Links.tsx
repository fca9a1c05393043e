/*
 * Lists the shared links of a workspace with their visits and lets editors add, change and end
 * them. Links and figures come from two queries that are joined by link id while the cells are
 * drawn, so the table can stand before the figures arrive. Row commands either act at once, ask
 * first, or set the state that opens the dialog. That dialog is the same for new and existing
 * links.
 */
import { useQuery } from '@tanstack/react-query'
import { Copy, ExternalLink, Link2, Link2Off, Pencil, Plus } from 'lucide-react'
import { useState } from 'react'
import { copyLink } from '#core/outside/ShareLinkDialog.tsx'
import { StatusBadge } from '#core/ui/Badge.tsx'
import { CommandButton } from '#core/ui/CommandControls.tsx'
import { type Command, useCommands } from '#core/ui/commands.ts'
import { confirm } from '#core/ui/confirm.tsx'
import { type Column, DataTable } from '#core/ui/DataTable.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { useNotation } from '#core/ui/notation.ts'
import { Toolbar } from '#core/ui/Page.tsx'
import { pageLabel } from '../parts/pages.ts'
import { readingTime } from '../parts/readingTime.ts'
import { useOfferly } from '../parts/useOfferly.ts'
import {
  deactivateLink,
  isOpen,
  linkAddress,
  linkFigures,
  links,
  type SharedLink,
} from '../records/links.ts'
import { LinkDialog } from './LinkDialog.tsx'

/** Every link that was handed out, with what came of it. */
export default function Links() {
  const { workspaceId, canEdit } = useOfferly()
  const { query } = links.useList(workspaceId)
  // Asked again every 30 seconds, so visits show up while the table stays open.
  const { data: figures } = useQuery({ ...linkFigures(workspaceId), refetchInterval: 30_000 })
  const { date, shortMoment, figure } = useNotation()
  const [isAdding, setAdding] = useState(false)
  // The link being edited, which also means that its dialog is open. Closing sets it back to
  // undefined.
  const [edited, setEdited] = useState<SharedLink>()
  const add: Command = {
    id: 'offerly.link.add',
    label: 'New link',
    icon: Plus,
    available: canEdit && Boolean(workspaceId),
    run: () => setAdding(true),
  }
  // The same command object also feeds the toolbar button and the empty state, so label and
  // availability agree everywhere.
  useCommands([add])

  const columns: Column<SharedLink>[] = [
    { id: 'title', header: 'For', cell: ({ title }) => title, sort: ({ title }) => title },
    {
      id: 'page',
      header: 'Page',
      width: 130,
      spare: 2,
      // The label is also the sort key, so rows follow the words on screen and not the stored
      // keys.
      cell: ({ target }) => pageLabel(target),
      sort: ({ target }) => pageLabel(target),
    },
    {
      id: 'views',
      header: 'Visits',
      align: 'right',
      width: 80,
      // A link without figures counts as 0, as does every link until the figures have loaded.
      cell: ({ id }) => figure(figures?.get(id)?.views ?? 0),
      sort: ({ id }) => figures?.get(id)?.views ?? 0,
    },
    {
      id: 'time',
      header: 'Read for',
      align: 'right',
      width: 100,
      // Shown in words but sorted by seconds, since as text "12 min" would come before "45 s".
      cell: ({ id }) => readingTime(figures?.get(id)?.seconds ?? 0),
      sort: ({ id }) => figures?.get(id)?.seconds ?? 0,
    },
    {
      id: 'last',
      header: 'Last visit',
      width: 140,
      spare: 1,
      cell: ({ id }) => {
        // No entry and an entry without a last visit both read "Not yet".
        const last = figures?.get(id)?.last_at
        return last ? shortMoment(last) : 'Not yet'
      },
      sort: ({ id }) => figures?.get(id)?.last_at,
    },
    {
      id: 'state',
      header: 'Works until',
      width: 150,
      cell: (link) =>
        isOpen(link) ? (
          <StatusBadge tone="success">
            {link.expires_at ? date(link.expires_at) : 'No end'}
          </StatusBadge>
        ) : (
          <StatusBadge>Ended</StatusBadge>
        ),
      // Sorted as text. Ended links get the empty string and come first, dated ones follow by
      // their stored moment, and '9' puts links without an end after any moment whose year starts
      // with 2.
      sort: (link) => (isOpen(link) ? (link.expires_at ?? '9') : ''),
    },
  ]

  // The link id is part of each command id, so commands of different rows stay apart. Copying and
  // opening depend on isOpen, editing and ending on canEdit and is_active. A deactivated link
  // therefore offers neither of the last two.
  const commandsOf = (link: SharedLink): Command[] => [
    {
      id: `offerly.link.copy.${link.id}`,
      label: 'Copy link',
      icon: Copy,
      available: isOpen(link),
      run: () => copyLink(linkAddress(link)),
    },
    {
      id: `offerly.link.open.${link.id}`,
      label: 'Open as a visitor',
      icon: ExternalLink,
      available: isOpen(link),
      // With noopener the new tab gets no handle on this window. The result of window.open is of
      // no use here and is dropped.
      run: () => void window.open(linkAddress(link), '_blank', 'noopener'),
    },
    {
      id: `offerly.link.edit.${link.id}`,
      label: 'Edit',
      icon: Pencil,
      // Also one whose last day has passed: the customer may still want to read.
      available: canEdit && link.is_active,
      run: () => setEdited(link),
    },
    {
      id: `offerly.link.end.${link.id}`,
      label: 'End link',
      icon: Link2Off,
      destructive: true,
      available: canEdit && link.is_active,
      // Asks first, because no command in this table makes an ended link active again.
      run: async () => {
        const agreed = await confirm({
          title: `End the link “${link.title}”?`,
          description: 'Whoever has it sees nothing more, and it can’t be opened again.',
          confirmLabel: 'End link',
          destructive: true,
        })
        if (agreed) await deactivateLink(link.id)
      },
    },
  ]

  return (
    <>
      <Toolbar>
        <p className="text-muted-foreground">
          Whoever has a link reads what is published on its page at that moment, without an account.
        </p>
        <CommandButton command={add} variant="default" className="ml-auto" />
      </Toolbar>
      <DataTable
        label="Links"
        columns={columns}
        rows={query.data}
        query={query}
        rowId={({ id }) => id}
        rowCommands={commandsOf}
        rowClass={(link) => (isOpen(link) ? undefined : 'text-muted-foreground')}
        fill
        empty={
          <EmptyState
            icon={Link2}
            title="No links yet"
            description="Make one for each customer, and see who reads what."
            command={add}
          />
        }
      />
      {isAdding && workspaceId && (
        <LinkDialog workspaceId={workspaceId} onClose={() => setAdding(false)} />
      )}
      {edited && workspaceId && (
        <LinkDialog workspaceId={workspaceId} link={edited} onClose={() => setEdited(undefined)} />
      )}
    </>
  )
}
