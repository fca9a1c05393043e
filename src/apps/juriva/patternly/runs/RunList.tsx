/*
 * Shows the bulk runs of a workspace as a table, or a single run when the tab's detail holds an
 * id. Both views draw on the same list: RunView is handed the run found in it and the list's
 * query, and going back clears the detail. Row commands end a running run or delete one that no
 * longer runs, with or without its documents. RunView imports the badge and the progress from here
 * while this module imports RunView, so neither may use the other's exports while loading, only
 * when rendering.
 */
import { CircleStop, FileX2, ListChecks, Trash2 } from 'lucide-react'
import { useFrame } from '#core/frame/useFrame.ts'
import { StatusBadge, type Tone } from '#core/ui/Badge.tsx'
import { confirm } from '#core/ui/confirm.tsx'
import { type Column, DataTable } from '#core/ui/DataTable.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { useNotation } from '#core/ui/notation.ts'
import { Progress } from '#core/ui/Progress.tsx'
import { plural } from '#lib/text.ts'
import type { LibraryTabProps } from '../parts/libraryTabs.ts'
import { usePatternly } from '../parts/usePatternly.ts'
import { deleteDocuments, documents } from '../records/documents.ts'
import { type BulkRun, bulkRuns, cancelRun } from '../records/runs.ts'
import { RunView } from './RunView.tsx'

/**
 * Keyed by the status as stored; "cancelled" is shown as "Ended", in line with the command "End
 * it".
 */
const statuses: Record<string, { label: string; tone: Tone }> = {
  running: { label: 'Running', tone: 'primary' },
  completed: { label: 'Done', tone: 'success' },
  failed: { label: 'Failed', tone: 'destructive' },
  cancelled: { label: 'Ended', tone: 'neutral' },
}

/**
 * A status without an entry above leaves both tone and label undefined.
 */
export const RunStatus = ({ run }: { run: BulkRun }) => (
  <StatusBadge tone={statuses[run.status]?.tone}>{statuses[run.status]?.label}</StatusBadge>
)

/**
 * Failed rows count as dealt with, so a run with failures still reaches 100: 30 made and 10 failed
 * of 80 give 50. A run of no rows gives 0 instead of a division by zero.
 */
export const runProgress = ({ succeeded_rows, failed_rows, total_rows }: BulkRun) =>
  total_rows ? ((succeeded_rows + failed_rows) / total_rows) * 100 : 0

/** Whole lists that became documents, or are about to. */
export default function RunList({ detail, onShow }: LibraryTabProps) {
  const { workspaceId, canEdit, userId, isAdmin } = usePatternly()
  const { shortMoment } = useNotation()
  const { open } = useFrame()
  const { query, rows } = bulkRuns.useList(workspaceId)
  // Has to stay below the hooks, as React needs the same hooks on each render, with or without a
  // detail. find gives undefined while the list loads or when no run has the id, and RunView deals
  // with both.
  if (detail) {
    return (
      <RunView run={rows.find(({ id }) => id === detail)} query={query} onBack={() => onShow('')} />
    )
  }
  const columns: Column<BulkRun>[] = [
    {
      id: 'template',
      header: 'Template',
      minWidth: 200,
      cell: ({ template_title }) => <span dir="auto">{template_title}</span>,
      sort: ({ template_title }) => template_title,
    },
    { id: 'file', header: 'List', spare: 1, cell: ({ source_filename }) => source_filename || '—' },
    { id: 'status', header: 'Status', width: 110, cell: (run) => <RunStatus run={run} /> },
    {
      id: 'progress',
      header: 'Documents',
      width: 180,
      // The bar takes made and failed rows together, while the label keeps them apart: "30✓ · 10✗
      // / 80".
      cell: (run) => (
        <Progress
          value={runProgress(run)}
          label={`${run.succeeded_rows}✓ · ${run.failed_rows}✗ / ${run.total_rows}`}
          className="text-xs tabular-nums"
        />
      ),
    },
    {
      id: 'began',
      header: 'Began',
      width: 140,
      spare: 2,
      cell: ({ created_at }) => shortMoment(created_at),
      // Sorts by the stored time, not by the text in the cell, whose order depends on how moments
      // are written.
      sort: ({ created_at }) => created_at,
    },
  ]
  return (
    <DataTable
      label="Runs"
      columns={columns}
      rows={query.data}
      query={query}
      rowId={({ id }) => id}
      fill
      onOpen={({ id }) => onShow(id)}
      rowCommands={(run) => {
        // Editors may end or delete the runs they began, admins those of others too. An admin
        // without the right to edit gets neither. Ending and deleting exclude each other by
        // status: a running run has to be ended first.
        const isOwn = canEdit && (isAdmin || run.created_by === userId)
        return [
          {
            id: `run.cancel.${run.id}`,
            label: 'End it',
            icon: CircleStop,
            available: isOwn && run.status === 'running',
            run: () => cancelRun(run.id),
          },
          {
            id: `run.delete.${run.id}`,
            label: 'Delete',
            icon: Trash2,
            destructive: true,
            available: isOwn && run.status !== 'running',
            run: async () => {
              const isSure = await confirm({
                title: 'Delete this run?',
                description: 'Its documents stay.',
                confirmLabel: 'Delete',
                destructive: true,
              })
              // Removes only the run; its documents are left alone, as the question says.
              if (isSure) await bulkRuns.remove(run.id)
            },
          },
          {
            id: `run.undo.${run.id}`,
            label: 'Delete with its documents',
            icon: FileX2,
            destructive: true,
            available: isOwn && run.status !== 'running' && run.succeeded_rows > 0,
            run: async () => {
              // Read before asking, so that the question names the documents that are there now.
              // succeeded_rows may be higher, for instance 40 made of which 3 were deleted since.
              // The same list is then deleted, so what was counted is what goes.
              const made = await documents.readWished(run.workspace_id, {
                only: { bulk_run_id: run.id },
              })
              const isSure = await confirm({
                title: `Delete this run and its ${plural(made.length, 'document')}?`,
                description: 'They can’t be brought back. Then you can make them anew.',
                confirmLabel: 'Delete all',
                destructive: true,
              })
              if (!isSure) return
              // The documents go first: they are found by the id of their run, and if deleting
              // them fails, the run is still listed and the command can be used again.
              if (made.length > 0) await deleteDocuments(made)
              await bulkRuns.remove(run.id)
            },
          },
        ]
      }}
      empty={
        <EmptyState
          icon={ListChecks}
          title="No runs yet"
          description="Choose “Generate from a list” at a template, and hand in a spreadsheet."
          actionLabel="Templates"
          onAction={() => open('templates')}
        />
      }
    />
  )
}
