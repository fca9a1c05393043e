import { useMemo } from 'react'
import type { Pending } from '#core/frame/PendingCount.tsx'
import { useWorkspace } from '#core/workspaces/WorkspaceProvider.tsx'
import { useHasUnread } from '../notifications/useInksealNotifications.ts'
import { useStatusCounts } from '../records/agreements.ts'

const none: Pending = { count: 0, urgent: false }

/** What waits in the app's places. */
export function useNavBadges(): Record<string, Pending> {
  const { currentWorkspace } = useWorkspace()
  const { data } = useStatusCounts(currentWorkspace?.id)
  const hasUnread = useHasUnread(currentWorkspace?.id)
  return useMemo(() => {
    const badges = data ? navBadges(data) : {}
    // What was read about needs no reminder any more.
    return hasUnread ? badges : { ...badges, notifications: none, audit: none }
  }, [data, hasUnread])
}

export function navBadges(counts: Readonly<Record<string, number>>): Record<string, Pending> {
  if (Object.keys(counts).length === 0) return {}
  const count = (status: string) => counts[status] ?? 0
  const late = count('declined') + count('overdue')
  return {
    documents: {
      count: count('pending') + count('in_progress'),
      urgent: count('pending') > 3,
    },
    notifications: { count: late, urgent: late > 0 },
    bulk: { count: count('draft'), urgent: false },
    audit: { count: count('expired'), urgent: count('expired') > 0 },
  }
}
