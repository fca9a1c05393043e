import { useMemo } from 'react'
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

const listOf = (subject: HistorySubject) =>
  'recordId' in subject
    ? ([lists.record_id, subject.recordId, {}] as const)
    : 'scopeId' in subject
      ? ([lists.scope_id, subject.scopeId, {}] as const)
      : ([lists.workspace_id, subject.workspaceId, { app: subject.app }] as const)

/** The latest first, and as others add to it. */
export function useHistory(subject: HistorySubject): RecordPages<HistoryEntry> {
  const [list, id, only] = listOf(subject)
  return list.usePages(id, { only })
}

/** All of it, for a file. */
export function readHistory(subject: HistorySubject): Promise<HistoryEntry[]> {
  const [list, id, only] = listOf(subject)
  return list.readWished(id, { only })
}

/** All that happened to one record, the earliest first: for a screen that has it among other things. */
export function useWholeHistory(recordId: string): HistoryEntry[] {
  const { rows } = lists.record_id.useList(recordId)
  return useMemo(() => rows.toReversed(), [rows])
}

interface HistoryChange {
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

/**
 * What somebody did within a minute and reads the same is one act: changes of a record, or the same thing done to
 * many, as an import does. The latest come first.
 */
export function joinChanges(
  entries: readonly HistoryEntry[],
  say: (entry: HistoryEntry) => string,
): HistoryEntry[][] {
  const keyOf = (entry: HistoryEntry) => [entry.actor_id, entry.actor_name, say(entry)].join('\n')
  const saysMore = ({ details }: HistoryEntry) => Object.keys(readObject(details)).length > 0
  const acts: HistoryEntry[][] = []
  for (const entry of entries) {
    const later = acts.at(-1)?.at(-1)
    const isPart =
      later &&
      keyOf(later) === keyOf(entry) &&
      Date.parse(later.created_at) - Date.parse(entry.created_at) < 60_000 &&
      (later.record_id === entry.record_id
        ? changesIn(later).length > 0 && changesIn(entry).length > 0
        : !saysMore(later) && !saysMore(entry))
    if (isPart) acts.at(-1)!.push(entry)
    else acts.push([entry])
  }
  return acts
}
