/*
 * Fetches the numbers behind the analytics for one workspace and a span of days. The database does
 * the counting in `offerly_figures`, and `useFigures` asks again on a timer.
 */
import { useQuery } from '@tanstack/react-query'
import { callDatabase } from '#core/data/functions.ts'
import { tableQuery } from '#core/data/queries.ts'
import { useOfferly } from '../parts/useOfferly.ts'

/** Of the last days, counted by the database. */
export interface Figures {
  totalViews: number
  uniqueSessions: number
  seconds: number
  totalDownloads: number
  viewsByPage: { page: string; count: number }[]
  viewsByDay: { date: string; docs: number; proposal: number; sales: number }[]
  referrerBreakdown: { name: string; value: number }[]
  downloadsByDoc: { name: string; downloads: number; format: string }[]
  /** Those that were read for longest. */
  sections: { id: string; title: string; page: string; readers: number; seconds: number }[]
}

/**
 * Workspace and days are both in the key, so switching from 7 to 30 days fills a second cache
 * entry and leaves the first as it is.
 */
const figuresOf = (workspaceId: string | undefined, days: number) =>
  tableQuery({
    key: ['offerly-analytics-views', workspaceId ?? null, days],
    tables: ['offerly_content_sections'],
    enabled: Boolean(workspaceId),
    // The cast checks nothing at run time, so `Figures` has to change together with the database
    // function.
    read: async () =>
      (await callDatabase('offerly_figures', {
        p_workspace_id: workspaceId ?? '',
        p_days: days,
      })) as unknown as Figures,
  })

export function useFigures(days: number) {
  const { workspaceId } = useOfferly()
  return useQuery({ ...figuresOf(workspaceId, days), refetchInterval: 30_000 })
}
