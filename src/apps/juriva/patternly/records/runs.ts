/*
 * Starts and ends runs that make many documents from one template, and reads the runs and their
 * failed rows. Starting and ending are left to database functions, which get the rows in one call.
 * Everything here names only the table of runs as changed or watched, and never that of the items,
 * so news about single rows has to show through their run.
 */
import { type Json, type Row, supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { callDatabase } from '#core/data/functions.ts'
import { tableQuery } from '#core/data/queries.ts'
import { defineRecords } from '#core/data/records.ts'
import { write } from '#core/data/write.ts'

/** Without the text that it began with. */
const columns = [
  'id',
  'workspace_id',
  'template_id',
  'template_version',
  'template_title',
  'source_filename',
  'output_format',
  'total_rows',
  'succeeded_rows',
  'failed_rows',
  'status',
  'created_by',
  'created_at',
  'finished_at',
] as const

export const bulkRuns = defineRecords({
  table: 'patternly_bulk_runs',
  key: 'patternly-bulk-runs',
  scope: 'workspace_id',
  columns,
  order: [['created_at', 'desc']],
  messages: { removed: 'Run deleted' },
})

/**
 * Follows the column list, so a column added there appears in the type as well.
 */
export type BulkRun = Pick<Row<'patternly_bulk_runs'>, (typeof columns)[number]>

/**
 * Sent to the database function as it stands, so the names of these fields are part of that call.
 */
export interface BulkRow {
  /** As the file counts. */
  row: number
  row_data: Record<string, Json>
  context_values: Record<string, Json>
  document_title: string
}

interface Wish {
  templateId: string
  workspaceId: string
  settings: Record<string, Json>
  rows: BulkRow[]
}

export const startRun = ({ templateId, workspaceId, settings, rows }: Wish) =>
  write({
    // The cast goes through unknown because an interface has no index signature and so doesn't fit
    // Json by itself.
    run: () =>
      callDatabase('start_patternly_run', {
        p_template_id: templateId,
        p_workspace_id: workspaceId,
        p_run: settings,
        p_rows: rows as unknown as Json,
      }),
    changes: ['patternly_bulk_runs'],
    failure: 'The run wasn’t started',
  })

export const cancelRun = (id: string) =>
  write({
    run: () => callDatabase('cancel_patternly_run', { p_run_id: id }),
    changes: ['patternly_bulk_runs'],
    success: 'Run ended. What was made stays.',
  })

/** The rows of a run that failed, or the documents of those that didn't. */
export const failedRows = (run: BulkRun) =>
  tableQuery({
    key: ['patternly-bulk-runs', 'items', run.id, run.failed_rows],
    tables: ['patternly_bulk_runs'],
    // Reads only items with the status failed. The count of failures is part of the key: when it
    // goes from 2 to 3, the list is read afresh under a new key.
    read: async () =>
      dataOf(
        await supabase
          .from('patternly_bulk_run_items')
          .select('id, row_index, document_title, error_message')
          .match({ bulk_run_id: run.id, status: 'failed' })
          .order('row_index')
          .limit(1000),
      ) ?? [],
  })
