/*
 * Reads the history of a workspace page by page through a database function and hands the pages on
 * as one flat list.
 */
import { useInfiniteQuery } from '@tanstack/react-query'
import type { Row } from '#core/data/client.ts'
import { callDatabase } from '#core/data/functions.ts'

const pageSize = 100

interface LogWish {
  event?: string
  search?: string
  /** Of `kindsWith`. */
  kinds?: string[]
}

/** What happened to tests, people and results, the latest first. The database writes it. */
export function useExamoraLog(workspaceId: string, { event, search, kinds }: LogWish = {}) {
  const query = useInfiniteQuery({
    queryKey: ['examora-log', workspaceId, event, search, kinds],
    meta: { tables: ['history'] },
    enabled: Boolean(workspaceId),
    initialPageParam: undefined as number | undefined,
    // A full page of 100 may have more behind it, so its last id becomes p_before of the next
    // call. A shorter page, even an empty one, ends the list.
    getNextPageParam: (last: Row<'history'>[]) =>
      last.length < pageSize ? undefined : last.at(-1)?.id,
    placeholderData: (before) => before,
    queryFn: ({ pageParam }) =>
      callDatabase('examora_log', {
        p_workspace_id: workspaceId,
        p_event: event || undefined,
        p_search: search || undefined,
        p_kinds: kinds,
        p_before: pageParam,
        p_most: pageSize,
      }),
  })
  return { ...query, data: query.data?.pages.flat() }
}
