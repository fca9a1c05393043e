/*
 * Supplies the notices menu with this user's latest notices and with what happens when they are
 * opened or marked as read. The query reads the rows, `useLiveRows` follows changes to those of
 * the user, and the result is reshaped into what the menu expects. Marking as read goes through
 * `write`, which names the table as changed.
 */
import { useQuery } from '@tanstack/react-query'
import { useNavigate } from 'react-router'
import { type Row, supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { useLiveRows } from '#core/data/liveRows.ts'
import { tableQuery } from '#core/data/queries.ts'
import { write } from '#core/data/write.ts'
import type { NoticesMenuProps } from '#core/frame/notices/NoticesMenu.tsx'
import { useAuth } from '#core/session/AuthProvider.tsx'

const noticesOf = (userId: string | undefined) =>
  tableQuery<Row<'crewden_notifications'>[]>({
    key: ['crewden-notifications', userId ?? null],
    tables: ['crewden_notifications'],
    enabled: Boolean(userId),
    read: async () => {
      const notices = supabase.from('crewden_notifications').select()
      // Newest first, and no more than 50; older ones are not shown.
      return dataOf(await notices.order('created_at', { ascending: false }).limit(50)) ?? []
    },
  })

/** What this person should know: decided, about to end. */
export function useCrewNotices(): NoticesMenuProps {
  const { user } = useAuth()
  const navigate = useNavigate()
  const query = useQuery(noticesOf(user?.id))
  useLiveRows('crewden-notifications-', ['crewden_notifications'], 'user_id', user?.id)
  // Without ids this marks all unread notices, also those beyond the 50 loaded. An empty list is
  // not the same: it matches none.
  const markRead = (ids?: string[]) =>
    write({
      run: async () => {
        // Only a prepared query: Supabase sends it when it is awaited, so it can still be narrowed
        // by id below. The filter on `is_read` leaves notices already read untouched.
        const unread = supabase
          .from('crewden_notifications')
          .update({ is_read: true })
          .eq('is_read', false)
        dataOf(await (ids ? unread.in('id', ids) : unread))
      },
      changes: ['crewden_notifications'],
    })
  return {
    notices: {
      ...query,
      data: query.data?.map(({ id, title, detail, is_read, created_at }) => ({
        id,
        title,
        message: detail,
        severity: 'info' as const,
        at: created_at,
        isRead: is_read,
      })),
    },
    onOpen: (id) => {
      // Not awaited, so the page opens without waiting for the write.
      void markRead([id])
      // Looked up in the raw rows, as the reshaped notices carry no `place`. The returned boolean
      // tells the menu whether there was a page to go to.
      const place = query.data?.find((notice) => notice.id === id)?.place
      if (place) void navigate(`/crewden/${place}`)
      return Boolean(place)
    },
    onMarkAllRead: () => markRead(),
  }
}
