import { queryOptions, useQuery } from '@tanstack/react-query'
import { useCallback, useEffect, useSyncExternalStore } from 'react'
import { useAuth } from '#core/session/AuthProvider.tsx'
import { changeInParts } from './fieldRules.ts'
import type { KeptChange, KeptRow } from './keptChange.ts'
import type { ChangeOptions, Step } from './keptList.ts'
import type { KeptListKind } from './listKind.ts'
import { recordStep, wordsFor } from './offerUndo.ts'
import { followKeptList, isOnScreen, keptListOf } from './openLists.ts'

/** A list's rows for whoever reads them through the query cache. */
export const keptRows = <Row extends KeptRow>(
  kind: KeptListKind<Row>,
  userId: string,
  scope: string,
) => {
  const list = keptListOf(kind, userId, scope)
  return queryOptions<readonly Row[]>({
    queryKey: list.queryKey,
    // Not ended with the screen: what was read is there for the next one.
    queryFn: () => list.load(),
    // Reading it again reads only what changed.
    meta: { tables: [kind.table] },
    staleTime: Number.POSITIVE_INFINITY,
  })
}

/** Changes a list as whoever has it on screen, so that they can take it back by keyboard. */
export function changeKeptList<Row extends KeptRow>(
  kind: KeptListKind<Row>,
  userId: string,
  scope: string,
  change: KeptChange<Row>,
  options?: ChangeOptions,
): Step {
  const list = keptListOf(kind, userId, scope)
  const words = wordsFor(change, kind, list.rowOf)
  // Who writes in two parts of one JSON column does two things.
  const parts = change.changed?.size === 1 ? changeInParts(kind, change, list.rowOf) : change
  const step = list.change(change, options)
  recordStep(parts, step, words, () => isOnScreen(kind, userId, scope))
  return step
}

const none: never[] = []

/**
 * A list on screen: its rows as its person left them, and everything that can be done to it. How a table joins, and how
 * two people’s changes are merged, stands at the top of `keptList.ts`. Nothing is asked for without a scope.
 */
export function useKeptList<Row extends KeptRow>(kind: KeptListKind<Row>, scope: string) {
  const userId = useAuth().user?.id ?? ''
  const list = keptListOf(kind, userId, scope)
  const query = useQuery({ ...keptRows(kind, userId, scope), enabled: scope !== '' })
  // Not through the query, which tells of a change a moment after it was made.
  const rows = useSyncExternalStore(list.subscribe, list.rows)
  const state = useSyncExternalStore(list.subscribe, list.state)
  useEffect(() => (scope ? followKeptList(kind, userId, scope) : undefined), [kind, userId, scope])
  const change = useCallback(
    (wanted: KeptChange<Row>, options?: ChangeOptions) =>
      changeKeptList(kind, userId, scope, wanted, options),
    [kind, userId, scope],
  )
  return {
    rows: query.data ? rows : (none as readonly Row[]),
    /** For the four faces: loading, failed, empty, ready. */
    query,
    ...state,
    /** Shows a change and stores it. It can be taken back by keyboard, unless it is made in `leaveOut`. */
    change,
    nameOf: list.nameOf,
    answer: list.answer,
    tryAgain: list.tryAgain,
    giveUp: list.giveUp,
    retry: list.retry,
    discard: list.discard,
  }
}
