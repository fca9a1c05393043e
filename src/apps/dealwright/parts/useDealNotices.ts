/*
 * Feeds the menu of notices: it reads the latest 50 that are not snoozed, follows the table live
 * for this user, and gives the menu its actions. Reading, marking, snoozing and dismissing go to
 * the same table, and each write names it as changed. Opening a notice also leads to its deal,
 * through the callback of the caller.
 */
import { useQuery } from '@tanstack/react-query'
import { type Row, supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { useLiveRows } from '#core/data/liveRows.ts'
import { tableQuery } from '#core/data/queries.ts'
import { write } from '#core/data/write.ts'
import type { NoticesMenuProps } from '#core/frame/notices/NoticesMenu.tsx'
import { useCrm } from '../records/crm.ts'

const noticesOf = (userId: string) =>
  tableQuery<Row<'dealwright_notifications'>[]>({
    key: ['dealwright-notifications', userId],
    tables: ['dealwright_notifications'],
    enabled: userId !== '',
    // The time is taken anew at each read, so a snoozed notice is back with the first read after
    // its hour has passed.
    read: async () =>
      dataOf(
        await supabase
          .from('dealwright_notifications')
          .select()
          .or(`snoozed_until.is.null,snoozed_until.lt.${new Date().toISOString()}`)
          .order('created_at', { ascending: false })
          .limit(50),
      ) ?? [],
  })

const change = (id: string, how: 'snooze' | 'dismiss') =>
  write({
    run: async () => {
      const rows = supabase.from('dealwright_notifications')
      // 3,600,000 milliseconds are one hour: snoozed at 10:00, a notice is hidden until 11:00.
      const snoozed_until = new Date(Date.now() + 3_600_000).toISOString()
      dataOf(
        await (how === 'dismiss' ? rows.delete() : rows.update({ snoozed_until })).eq('id', id),
      )
    },
    changes: ['dealwright_notifications'],
  })

/** What this person has to hear of: answers, mentions, deals that are theirs now. */
export function useDealNotices(openDeal: (id: string) => void): NoticesMenuProps | undefined {
  const { userId } = useCrm()
  const query = useQuery(noticesOf(userId))
  useLiveRows('dealwright-notices-', ['dealwright_notifications'], 'user_id', userId || undefined)
  const markRead = (ids?: string[]) =>
    write({
      run: async () => {
        // The request is sent when it is awaited, not when it is built, so the filter by ids can
        // still be added below. Without ids, all that is unread is meant.
        const unread = supabase
          .from('dealwright_notifications')
          .update({ is_read: true })
          .eq('is_read', false)
        dataOf(await (ids ? unread.in('id', ids) : unread))
      },
      changes: ['dealwright_notifications'],
    })
  // Below the hooks, which have to run at each render; without a user the query is disabled as
  // well.
  if (!userId) return undefined
  return {
    notices: {
      ...query,
      data: query.data?.map(({ id, type, title, message, is_read, created_at }) => ({
        id,
        title,
        message,
        severity: type === 'failed' ? 'warning' : 'info',
        at: created_at,
        isRead: is_read,
      })),
    },
    // Marking as read is not waited for, so the deal opens at once. The answer tells whether there
    // was a deal to open; a notice without one is still marked.
    onOpen: (id) => {
      void markRead([id])
      const dealId = query.data?.find((notice) => notice.id === id)?.deal_id
      if (dealId) openDeal(dealId)
      return Boolean(dealId)
    },
    onMarkAllRead: () => markRead(),
    onSnooze: (id) => void change(id, 'snooze'),
    onDismiss: (id) => void change(id, 'dismiss'),
  }
}
