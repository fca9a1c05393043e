import { useQuery } from '@tanstack/react-query'
import { useCallback, useMemo } from 'react'
import { refreshTables } from '#core/data/queries.ts'
import { type AiConversation, recentThreads, threadsById, titleOf } from '../chat/conversations.ts'
import { usePins } from '../chat/pins.ts'

export interface RecentThread {
  id: string
  title: string
  lastMessageAt: string | null
  messageCount: number
  scope: 'page' | 'workspace'
  pageId: string | null
}

const threadOf = (row: AiConversation): RecentThread => ({
  id: row.id,
  title: titleOf(row),
  lastMessageAt: row.last_message_at,
  messageCount: row.message_count ?? 0,
  scope: row.scope === 'workspace' ? 'workspace' : 'page',
  pageId: row.page_id,
})

/** The latest chats of a page, or else of a workspace, and all that are pinned. */
export function useRecentThreads(
  pageId: string | null | undefined,
  workspaceId: string | null | undefined,
  limit = 5,
) {
  const pins = usePins(pageId || workspaceId ? workspaceId : null)
  const recent = useQuery(recentThreads({ pageId, workspaceId }, limit))
  const pinned = useQuery(threadsById(pins))
  const refresh = useCallback(() => refreshTables(['ai_conversations']), [])
  return useMemo(() => {
    const isFailed = recent.isError || pinned.isError
    return {
      threads: isFailed
        ? []
        : (recent.data ?? []).filter(({ id }) => !pins.includes(id)).map(threadOf),
      pinned: isFailed || pins.length === 0 ? [] : (pinned.data ?? []).map(threadOf),
      refresh,
    }
  }, [recent.data, recent.isError, pinned.data, pinned.isError, pins, refresh])
}
