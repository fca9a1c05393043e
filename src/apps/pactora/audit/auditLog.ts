/*
 * Reads the contract history of a workspace for the screen and for a CSV file. The paged list, the
 * figures and the export build their arguments with the same helper, so they narrow alike. The
 * list and the export both walk back through the log by the id of the last entry read.
 */
import { infiniteQueryOptions } from '@tanstack/react-query'
import type { Row } from '#core/data/client.ts'
import { callDatabase } from '#core/data/functions.ts'
import { tableQuery } from '#core/data/queries.ts'
import { saveTextFile } from '#core/files/saveTextFile.ts'
import { changesIn } from '#core/history/history.ts'
import { toast } from '#core/ui/toast.tsx'
import { writeCsv } from '#lib/csv.ts'
import { type Day, utcToday } from '#lib/day.ts'

/**
 * A filter left undefined doesn't narrow the log.
 */
export interface AuditLogFilters {
  activityType?: string
  dateFrom?: Day
  dateTo?: Day
  search?: string
}

export interface AuditLogStats {
  total: number
  uniqueActors: number
  todayCount: number
  /**
   * The order carries meaning: the audit log shows the first pair as the most frequent type.
   */
  topTypes: [type: string, count: number][]
}

type LogEntry = Row<'history'>

/**
 * Trims the search and turns a blank one into undefined, so typing spaces alone doesn't search for
 * them.
 */
const argsOf = (workspaceId: string, filters: AuditLogFilters) => ({
  p_workspace_id: workspaceId,
  p_type: filters.activityType,
  p_from: filters.dateFrom,
  p_to: filters.dateTo,
  p_search: filters.search?.trim() || undefined,
})

const pageSize = 200

/** The latest first, part by part. */
export const auditLog = (workspaceId: string | undefined, filters: AuditLogFilters) =>
  infiniteQueryOptions({
    queryKey: ['pactora-audit-log', workspaceId ?? null, filters],
    meta: { tables: ['history'] },
    enabled: Boolean(workspaceId),
    initialPageParam: undefined as number | undefined,
    // The last id is the cursor: a full page ending at id 801 asks next for entries before 801.
    // New entries at the top therefore don't shift later pages, as they would with a row offset. A
    // page under 200 ends the list.
    getNextPageParam: (last: LogEntry[]) => (last.length < pageSize ? undefined : last.at(-1)?.id),
    placeholderData: (before) => before,
    queryFn: ({ pageParam }) =>
      callDatabase('pactora_log', {
        ...argsOf(workspaceId ?? '', filters),
        p_before: pageParam,
        p_most: pageSize,
      }),
  })

/** Counted over all that fits, and not over what was read. */
export const auditLogFigures = (workspaceId: string | undefined, filters: AuditLogFilters) =>
  tableQuery({
    key: ['pactora-audit-figures', workspaceId ?? null, filters],
    tables: ['history'],
    enabled: Boolean(workspaceId),
    // The cast checks nothing at run time, so AuditLogStats has to be kept in step with what the
    // database function returns.
    read: async () =>
      (await callDatabase(
        'pactora_log_figures',
        argsOf(workspaceId ?? '', filters),
      )) as unknown as AuditLogStats,
  })

/**
 * Objects are written as JSON, because String would give "[object Object]".
 */
const textOf = (value: unknown) =>
  value === null || value === undefined
    ? ''
    : typeof value === 'object'
      ? JSON.stringify(value)
      : String(value)

/** One line for each field that an entry changed. */
export function auditLogCsv(entries: readonly LogEntry[]): string {
  // An entry with two changed fields gives two lines. One without changes gets a blank change, so
  // it still gives one line; flatMap would drop it otherwise.
  const lines = entries.flatMap((entry) => {
    const changes = changesIn(entry)
    const changed = changes.length > 0 ? changes : [{ field: '', from: null, to: null }]
    return changed.map(({ field, from, to }) => [
      entry.created_at,
      entry.event,
      entry.record_title || 'Unknown Contract',
      field,
      textOf(from),
      textOf(to),
      entry.actor_name ?? entry.actor_id ?? '',
    ])
  })
  // The seven names follow the order of the cells above, so change both together.
  const header = ['Timestamp', 'Type', 'Contract', 'Field', 'Old Value', 'New Value', 'Actor']
  return writeCsv([header, ...lines])
}

/** Everything that the filters show, also what the screen hasn't read yet. */
export async function exportAuditLogCsv(
  workspaceId: string,
  filters: AuditLogFilters,
): Promise<void> {
  // Reads parts of 1000 until one comes back short: 2300 entries take three calls, the last with
  // 300. The first call has no entry to start before and so begins at the latest.
  const entries: LogEntry[] = []
  for (;;) {
    const part = await callDatabase('pactora_log', {
      ...argsOf(workspaceId, filters),
      p_before: entries.at(-1)?.id,
      p_most: 1000,
    })
    entries.push(...part)
    if (part.length < 1000) break
  }
  // With nothing found, no file is saved; void drops the toast's result to fit the return type.
  if (entries.length === 0) return void toast.info('No entries to export')
  // The day in the file name is the UTC one, which can differ from the reader's local date.
  saveTextFile(`pactora-audit-${utcToday()}.csv`, auditLogCsv(entries), 'text/csv')
  toast.success('Audit log exported')
}
