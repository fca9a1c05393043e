/*
 * Switches between a log of the messages to candidates and the library of templates. The log reads
 * its messages in pages, narrowed by status and search, then looks up the names of their
 * candidates and fills both into the texts. One function fills the table's subjects as well as the
 * dialog with the whole text, so both show the same words. What can be done with a row depends on
 * its status and goes through handleMessage by the message's id.
 */
import { Mail, PenLine, RotateCw, Star, Undo2 } from 'lucide-react'
import { useMemo, useState } from 'react'
import { StatusBadge, type Tone } from '#core/ui/Badge.tsx'
import { CommandButton } from '#core/ui/CommandControls.tsx'
import { type Command, useCommands } from '#core/ui/commands.ts'
import { type Column, DataTable } from '#core/ui/DataTable.tsx'
import { Dialog, DialogBody } from '#core/ui/Dialog.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { useNotation } from '#core/ui/notation.ts'
import { Toolbar } from '#core/ui/Page.tsx'
import { SearchField } from '#core/ui/SearchField.tsx'
import { Tabs } from '#core/ui/Tabs.tsx'
import { useSettled } from '#core/ui/useSettled.ts'
import { useCandidateNames } from '../candidates/useCandidateNames.ts'
import { FilterChips } from '../parts/FilterChips.tsx'
import { useExamora } from '../parts/useExamora.ts'
import { type HubMessage, handleMessage, messages } from '../records/messages.ts'
import { TemplateLibrary } from './TemplateLibrary.tsx'
import { useFilledLetters } from './useFilledLetters.ts'
import { WriteDialog } from './WriteDialog.tsx'

/**
 * The status cell takes its label and tone from here without a fallback, so a status that rows can
 * carry needs an entry. The filter chips are built from the same entries and keep their order.
 */
const statuses: Record<string, { label: string; tone: Tone }> = {
  scheduled: { label: 'Scheduled', tone: 'warning' },
  handed_over: { label: 'On its way', tone: 'neutral' },
  sent: { label: 'Sent', tone: 'success' },
  failed: { label: 'Failed', tone: 'destructive' },
  bounced: { label: 'Bounced', tone: 'destructive' },
}

/**
 * The first chip stands for no filter: its value is falsy, and the log then asks without a status.
 */
const filters = [
  { value: '', label: 'All' },
  ...Object.entries(statuses).map(([value, { label }]) => ({ value, label })),
]

/** Everything that was written to candidates, and the texts for it. */
export default function CommunicationHub() {
  // Only the chosen tab is mounted. Going to the templates and back therefore starts the log with
  // no filter and no search.
  const [tab, setTab] = useState<'log' | 'templates'>('log')
  return (
    <>
      <Tabs
        label="Messages"
        value={tab}
        onValueChange={setTab}
        tabs={[
          { value: 'log', label: 'Written' },
          { value: 'templates', label: 'Templates' },
        ]}
      />
      {tab === 'log' ? <MessageLog /> : <TemplateLibrary />}
    </>
  )
}

function MessageLog() {
  const { workspaceId } = useExamora()
  const { moment } = useNotation()
  const [status, setStatus] = useState('')
  const [search, setSearch] = useState('')
  // Holds the row as it was when it was opened, so the dialog stays even if a new filter or search
  // takes that row out of the list.
  const [shown, setShown] = useState<HubMessage>()
  const [isWriting, setWriting] = useState(false)
  // Without a chosen status the filter is an empty object, which is not the same as asking for an
  // empty status. The button for earlier messages is drawn only while readOn is there.
  const { rows, query, readOn } = messages.usePages(workspaceId, {
    only: status ? { status } : {},
    search: { text: useSettled(search), columns: ['subject', 'body'] },
  })
  // One command serves the toolbar, the empty list and the registration below, so its label and
  // action are the same in all three.
  const write: Command = {
    id: 'message.write',
    label: 'New message',
    icon: PenLine,
    run: () => setWriting(true),
  }
  useCommands([write])
  // Takes the ids just as the rows have them, so a candidate with three messages is passed three
  // times. A name that is not in the map shows as an ellipsis.
  const names = useCandidateNames(rows.map(({ candidate_id }) => candidate_id))
  const filled = useFilledLetters(rows, names)
  // The columns are built anew when the names or the filling function change. Without these two as
  // dependencies the cells would keep the ellipses they were first drawn with.
  const columns = useMemo(
    (): Column<HubMessage>[] => [
      {
        id: 'candidate',
        header: 'Candidate',
        minWidth: 170,
        cell: ({ candidate_id }) => (
          <span className="truncate font-medium">{names.get(candidate_id) ?? '…'}</span>
        ),
      },
      {
        id: 'subject',
        header: 'Subject',
        minWidth: 220,
        cell: (row) => (
          <span className="flex min-w-0 items-center gap-1.5">
            {row.is_starred && (
              <Star aria-label="Starred" className="size-3.5 fill-warning text-warning" />
            )}
            <span className="truncate">{filled(row, 'subject')}</span>
          </span>
        ),
      },
      {
        id: 'status',
        header: 'Status',
        width: 125,
        cell: (row) => {
          const { label, tone } = statuses[row.status]!
          return <StatusBadge tone={tone}>{label}</StatusBadge>
        },
      },
      {
        id: 'at',
        header: 'When',
        width: 170,
        // A message that has not gone out has no sent_at, so the time it is due stands in its
        // place.
        cell: ({ sent_at, due_at }) => moment(sent_at ?? due_at),
      },
      {
        id: 'problem',
        header: 'Note',
        minWidth: 160,
        spare: 1,
        cell: ({ problem }) => <span className="truncate text-muted-foreground">{problem}</span>,
      },
    ],
    [names, filled, moment],
  )
  // The message's id is part of each command's id, which keeps the commands of different rows
  // apart. A scheduled message can be sent now or cancelled, a failed or bounced one can only be
  // sent again, and one that is sent or on its way offers just the star.
  const commandsOf = ({ id, status: now, is_starred }: HubMessage): Command[] => [
    {
      id: `message.star.${id}`,
      label: is_starred ? 'Remove the star' : 'Star',
      icon: Star,
      // The call is the same whether the star is there or not; only the label differs.
      run: () => handleMessage(id, 'star'),
    },
    {
      id: `message.retry.${id}`,
      label: 'Send now',
      icon: RotateCw,
      available: ['failed', 'bounced', 'scheduled'].includes(now),
      run: () => handleMessage(id, 'retry'),
    },
    {
      id: `message.cancel.${id}`,
      label: 'Don’t send',
      icon: Undo2,
      available: now === 'scheduled',
      run: () => handleMessage(id, 'cancel'),
    },
  ]
  return (
    <>
      <Toolbar>
        <SearchField label="Search messages" value={search} onValueChange={setSearch} />
        <FilterChips label="Status" options={filters} value={status} onValueChange={setStatus} />
        <CommandButton command={write} variant="default" className="ml-auto" />
      </Toolbar>
      <DataTable
        label="Messages"
        columns={columns}
        rows={query.data}
        query={query}
        rowId={({ id }) => id}
        fill
        onOpen={setShown}
        rowCommands={commandsOf}
        empty={
          <EmptyState
            icon={Mail}
            title="Nothing here"
            description="Invitations and letters to candidates stand here, with what became of them."
            command={write}
          />
        }
      />
      {readOn && (
        <CommandButton
          className="self-center"
          variant="outline"
          command={{ id: 'message.more', label: 'Show earlier', icon: PenLine, run: readOn }}
        />
      )}
      {isWriting && <WriteDialog onClose={() => setWriting(false)} />}
      {shown && (
        <Dialog open onOpenChange={() => setShown(undefined)} title={filled(shown, 'subject')}>
          <DialogBody className="pb-5">
            <p className="whitespace-pre-wrap">{filled(shown, 'body')}</p>
          </DialogBody>
        </Dialog>
      )}
    </>
  )
}
