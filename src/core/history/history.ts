import type { Row } from '#core/data/client.ts'
import { defineRecords, type RecordPages } from '#core/data/records.ts'
import { readObject } from '#lib/read.ts'

/** What happened to a record of any app, as the database's `app.happened` noted it. */
export type HistoryEntry = Row<'history'>

/** One record's history, that of all records of a project or the like, or that of everything in an app. */
export type HistorySubject =
  { recordId: string } | { scopeId: string } | { workspaceId: string; app: string }

const historyBy = (scope: 'record_id' | 'scope_id' | 'workspace_id') =>
  defineRecords({
    table: 'history',
    key: `history-${scope}`,
    scope,
    order: [
      ['created_at', 'desc'],
      ['id', 'desc'],
    ],
  })
const lists = {
  record_id: historyBy('record_id'),
  scope_id: historyBy('scope_id'),
  workspace_id: historyBy('workspace_id'),
}

/** The latest first, and as others add to it. */
export function useHistory(subject: HistorySubject): RecordPages<HistoryEntry> {
  const [column, id, only = {}] =
    'recordId' in subject
      ? (['record_id', subject.recordId] as const)
      : 'scopeId' in subject
        ? (['scope_id', subject.scopeId] as const)
        : (['workspace_id', subject.workspaceId, { app: subject.app }] as const)
  return lists[column].usePages(id, { only })
}

export interface HistoryChange {
  /** The column, or empty where the event itself says what changed. */
  field: string
  from: unknown
  to: unknown
}

/** What an entry changed: one value, or several columns. */
export function changesIn({ details }: Pick<HistoryEntry, 'details'>): HistoryChange[] {
  const { changes, from = null, to = null } = readObject(details)
  const all = Object.entries(readObject(changes)).map(([field, values]) => {
    const { from, to } = readObject(values)
    return { field, from, to }
  })
  return from === null && to === null ? all : [{ field: '', from, to }, ...all]
}
