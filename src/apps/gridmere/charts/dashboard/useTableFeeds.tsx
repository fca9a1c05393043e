import { memo, useCallback, useEffect, useState } from 'react'
import type { DatabaseRow, LinkedTables } from '#lib/databases/model.ts'
import type { PropertyRecord } from '#lib/databases/sheetChange.ts'
import type { SheetHistory } from '../../workbook/sheetHistory.ts'
import { useSheetData } from '../../workbook/useSheetData.ts'

export interface TableFeed {
  properties: readonly PropertyRecord[]
  rows: readonly DatabaseRow[]
  linked: LinkedTables
  isLoading: boolean
  error: Error | null
  reload: () => Promise<unknown>
}

/** Nothing is changed from a dashboard, so there is nothing to take back. */
const noHistory = { pushAction: () => '', forgetAction() {} } as unknown as SheetHistory

interface FeedProps {
  databaseId: string
  onFeed: (databaseId: string, feed: TableFeed) => void
}

const Feed = memo(function Feed({ databaseId, onFeed }: FeedProps) {
  const { properties, rows, linked, isLoading, error, reload } = useSheetData(databaseId, noHistory)
  // biome-ignore lint/correctness/useExhaustiveDependencies: `reload` is new at every render and does the same.
  useEffect(
    () => onFeed(databaseId, { properties, rows, linked, isLoading, error, reload }),
    [databaseId, onFeed, properties, rows, linked, isLoading, error],
  )
  return null
})

/**
 * The tables that a dashboard draws from, each read and worked out once for all of its widgets, and kept in
 * step with other people's changes. `feeds` has to be rendered.
 */
export function useTableFeeds(databaseIds: readonly string[]) {
  const [tables, setTables] = useState<ReadonlyMap<string, TableFeed>>(new Map())
  const onFeed = useCallback(
    (databaseId: string, feed: TableFeed) =>
      setTables((held) => new Map(held).set(databaseId, feed)),
    [],
  )
  const feeds = databaseIds.map((id) => <Feed key={id} databaseId={id} onFeed={onFeed} />)
  return { tables, feeds }
}
