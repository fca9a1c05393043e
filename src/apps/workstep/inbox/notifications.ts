/*
 * Keeps the reader's Workstep notifications: a cached query of those not dismissed, live updates
 * for them, and a write that marks them. The list, the unread count and the expected result of a
 * mark share one query key, so a mark shows in all of them.
 */
import { useQuery } from '@tanstack/react-query'
import { type Row, supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { useLiveRows } from '#core/data/liveRows.ts'
import { tableQuery } from '#core/data/queries.ts'
import { write } from '#core/data/write.ts'

export type WorkstepNotification = Row<'workstep_notifications'>

const notificationsOf = (userId: string) =>
  tableQuery<WorkstepNotification[]>({
    key: ['workstep-notifications', userId],
    tables: ['workstep_notifications'],
    // At most the 50 newest that are not dismissed; a null result becomes an empty list.
    read: async (signal) =>
      dataOf(
        await supabase
          .from('workstep_notifications')
          .select()
          .eq('user_id', userId)
          .eq('is_dismissed', false)
          .order('created_at', { ascending: false })
          .order('id')
          .limit(50)
          .abortSignal(signal),
      ) ?? [],
  })

/** What the reader has to hear of, newest first, as it arrives. */
export function useWorkstepNotifications(userId: string) {
  useLiveRows(['workstep_notifications'], 'user_id', userId)
  return useQuery(notificationsOf(userId))
}

/**
 * Counts within the loaded rows, so it never goes above 50, and is 0 before they arrive.
 */
export const useUnreadCount = (userId: string): number =>
  useWorkstepNotifications(userId).data?.filter(({ is_read }) => !is_read).length ?? 0

type Marks = Partial<Pick<WorkstepNotification, 'is_read' | 'is_dismissed'>>

/** Marks one notice, or all of the reader's. */
export const markNotices = (userId: string, marks: Marks, id?: string) =>
  write({
    run: async () => {
      // With an id one row is marked. Without, all that are not dismissed are, even those beyond
      // the 50 loaded.
      const rows = supabase.from('workstep_notifications').update(marks).eq('user_id', userId)
      dataOf(await (id ? rows.eq('id', id) : rows.eq('is_dismissed', false)))
    },
    changes: ['workstep_notifications'],
    expect: {
      key: notificationsOf(userId).queryKey,
      // Does to the cached list what the database will do: marking "b" of a, b, c as dismissed
      // leaves a and c.
      update: (cached) =>
        (cached as WorkstepNotification[] | undefined)
          ?.map((each) => (!id || each.id === id ? { ...each, ...marks } : each))
          .filter(({ is_dismissed }) => !is_dismissed),
    },
  })
