/*
 * Lists letters whose sending went wrong and lets editors send them again, mark them resolved or
 * ignore them. Sending again goes through a database function, for one row or for a selection,
 * whereas the other two update the row directly. Resolving first sets resolved, which opens a
 * dialog for a note. Those who can't edit get the same table without commands.
 */
import { CircleCheck, MailCheck, RotateCw, X } from 'lucide-react'
import { useState } from 'react'
import type { Row } from '#core/data/client.ts'
import { callDatabase } from '#core/data/functions.ts'
import { defineRecords } from '#core/data/records.ts'
import { write } from '#core/data/write.ts'
import { Badge, StatusBadge, type Tone } from '#core/ui/Badge.tsx'
import type { Command } from '#core/ui/commands.ts'
import { type Column, DataTable } from '#core/ui/DataTable.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { Input } from '#core/ui/Input.tsx'
import { plural } from '#lib/text.ts'
import { relativeTime } from '../parts/relativeTime.ts'
import { useMarketing } from '../parts/useMarketing.ts'

type SendError = Row<'heraldo_send_errors'>

/**
 * The 1000 newest errors of a workspace at most, so older ones don't appear in the table.
 */
const sendErrors = defineRecords({
  table: 'heraldo_send_errors',
  key: 'heraldo-send-errors',
  scope: 'workspace_id',
  order: [['created_at', 'desc']],
  atMost: 1000,
})

/**
 * An error type that isn't listed here shows as "Unknown".
 */
const types: Record<string, string> = {
  uncertain: 'Uncertain',
  refused: 'Refused',
}
/**
 * Labels and colours by the status stored in the row. A new status needs an entry here, or it
 * looks like an open one.
 */
const statuses: Record<string, { label: string; tone: Tone }> = {
  pending: { label: 'Open', tone: 'warning' },
  retrying: { label: 'Sending again', tone: 'primary' },
  failed: { label: 'Failed', tone: 'destructive' },
  resolved: { label: 'Resolved', tone: 'success' },
  ignored: { label: 'Ignored', tone: 'neutral' },
}

const columns: Column<SendError>[] = [
  {
    id: 'email',
    header: 'Reader',
    minWidth: 180,
    // With || an empty address reads "Unknown" as well as a missing one. Sorting uses the stored
    // value, not this label.
    cell: (row) => row.subscriber_email || 'Unknown',
    sort: (row) => row.subscriber_email,
  },
  {
    id: 'campaign',
    header: 'Campaign',
    cell: (row) => row.campaign_name,
    sort: (row) => row.campaign_name,
  },
  {
    id: 'type',
    header: 'What happened',
    width: 130,
    cell: (row) => <Badge>{types[row.error_type] ?? 'Unknown'}</Badge>,
  },
  {
    id: 'message',
    header: 'Reason',
    minWidth: 200,
    // The note on how an error was resolved takes the place of the original message, which stays
    // in the row.
    cell: (row) => row.resolution ?? row.error_message,
  },
  {
    id: 'status',
    header: 'Status',
    width: 130,
    sort: (row) => row.status,
    cell: ({ status }) => {
      // Falls back to the look of "pending", so a status nobody has named yet appears as something
      // still to be dealt with.
      const look = statuses[status] ?? statuses.pending!
      return <StatusBadge tone={look.tone}>{look.label}</StatusBadge>
    },
  },
  {
    id: 'tries',
    header: 'Retries',
    width: 80,
    align: 'right',
    cell: (row) => `${row.retry_count}/${row.max_retries}`,
  },
  {
    id: 'at',
    header: 'When',
    width: 100,
    sort: (row) => row.created_at,
    cell: (row) => relativeTime(row.created_at),
  },
]

/**
 * Shared by the command of a row and the one for a selection, which is why it takes a list of ids.
 */
const retry = (ids: string[]) =>
  write({
    // The database function changes the rows, not sendErrors, so the table has to be named under
    // changes.
    run: () => callDatabase('heraldo_retry_sends', { p_ids: ids }),
    changes: ['heraldo_send_errors'],
    // Counts what the database function returns, not the ids that were passed in.
    success: (count) => `${plural(count, 'letter')} sent again`,
  })

/**
 * Both conditions must hold. A failed letter with 2 of 3 retries may go again and one with 3 of 3
 * may not; one that is already retrying is left out, so it isn't asked for twice.
 */
const canRetry = ({ status, retry_count, max_retries }: SendError) =>
  ['pending', 'failed'].includes(status) && retry_count < max_retries

/** Letters that may not have arrived. Nothing here goes out again unless somebody asks for it. */
export default function SendErrorList() {
  const { workspaceId, canEdit } = useMarketing()
  const { query } = sendErrors.useList(workspaceId)
  // The row being resolved, not one that already is. Setting it opens the dialog and clearing it
  // closes the dialog.
  const [resolved, setResolved] = useState<SendError>()
  // Ids contain the row's id to stay distinct between rows. Resolved and ignored aren't final: an
  // ignored error can still be resolved, and the other way round.
  const commandsOf = (row: SendError): Command[] => [
    {
      id: `retry.${row.id}`,
      label: 'Send again',
      icon: RotateCw,
      available: canRetry(row),
      run: () => retry([row.id]),
    },
    {
      id: `resolve.${row.id}`,
      label: 'Resolve',
      icon: CircleCheck,
      available: row.status !== 'resolved',
      run: () => setResolved(row),
    },
    {
      id: `ignore.${row.id}`,
      label: 'Ignore',
      icon: X,
      available: row.status !== 'ignored',
      // Changes the status alone, so a resolution written earlier stays in the row and goes on
      // showing as the reason.
      run: () => sendErrors.update({ id: row.id, status: 'ignored' }),
    },
  ]
  return (
    <>
      <DataTable
        label="Undelivered letters"
        columns={columns}
        rows={query.data}
        query={query}
        fill
        rowId={({ id }) => id}
        rowCommands={canEdit ? commandsOf : undefined}
        selectionCommands={
          canEdit
            ? (rows) => [
                {
                  id: 'errors.retry',
                  label: 'Send again',
                  icon: RotateCw,
                  available: rows.some(canRetry),
                  // Filters again because the command is offered as soon as one selected row
                  // qualifies. Of five rows with two that can be retried, just those two ids are
                  // sent.
                  run: () => retry(rows.filter(canRetry).map(({ id }) => id)),
                },
              ]
            : undefined
        }
        empty={
          <EmptyState
            icon={MailCheck}
            title="Everything arrived, as far as anyone knows"
            description="When a connection breaks in the middle of a letter, you decide here whether it goes out again."
          />
        }
      />
      {resolved && <ResolveDialog id={resolved.id} onClose={() => setResolved(undefined)} />}
    </>
  )
}

/**
 * Mounted only while a row is being resolved, so the note starts empty each time.
 */
function ResolveDialog({ id, onClose }: { id: string; onClose: () => void }) {
  const [resolution, setResolution] = useState('')
  const save = async () => {
    // Taken when the form is submitted, from the browser's clock, and stored in UTC.
    const resolved_at = new Date().toISOString()
    // Status, note and time go into one update, so no row is left resolved without its time.
    await sendErrors.update({ id, status: 'resolved', resolution: resolution.trim(), resolved_at })
  }
  return (
    <FormDialog title="Resolve" size="sm" onSubmit={save} onClose={onClose}>
      <Field label="How was it resolved?">
        <Input
          value={resolution}
          onValueChange={setResolution}
          placeholder="They got it by phone"
        />
      </Field>
    </FormDialog>
  )
}
