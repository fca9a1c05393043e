import type { Row } from '#core/data/client.ts'
import { useLiveRows } from '#core/data/liveRows.ts'
import { defineRecords, type RecordPages } from '#core/data/records.ts'
import { readObject } from '#lib/read.ts'

/** What happened to a record of any app, as the database's `app.happened` noted it. */
export type HistoryEntry = Row<'history'>

/** One record's history, or that of everything in an app. */
export type HistorySubject = { recordId: string } | { workspaceId: string; app: string }

const historyBy = (scope: 'record_id' | 'workspace_id') =>
  defineRecords({
    table: 'history',
    key: `history-${scope}`,
    scope,
    order: [
      ['created_at', 'desc'],
      ['id', 'desc'],
    ],
  })
const ofRecords = historyBy('record_id')
const ofWorkspaces = historyBy('workspace_id')

/** The latest first, and as others add to it. */
export function useHistory(subject: HistorySubject): RecordPages<HistoryEntry> {
  const isOfRecord = 'recordId' in subject
  const id = isOfRecord ? subject.recordId : subject.workspaceId
  useLiveRows('history-', ['history'], isOfRecord ? 'record_id' : 'workspace_id', id)
  return (isOfRecord ? ofRecords : ofWorkspaces).usePages(id, {
    only: isOfRecord ? {} : { app: subject.app },
  })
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
