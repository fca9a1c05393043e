/*
 * Lists a person's latest helpdesk notices and lets them be marked as read or deleted, singly or
 * together. One query feeds both the list and the unread count, and the four writes name the same
 * table as changed, so list and count are renewed from the same source.
 */
import { useQuery } from '@tanstack/react-query'
import { type Row, supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { useLiveRows } from '#core/data/liveRows.ts'
import { tableQuery } from '#core/data/queries.ts'
import { write } from '#core/data/write.ts'
import { useHelpdesk } from './desk.ts'

const noticesOf = (workspaceId: string | undefined, userId: string) =>
  tableQuery<Row<'assistra_notifications'>[]>({
    key: ['assistra-notifications', workspaceId ?? null],
    tables: ['assistra_notifications'],
    enabled: Boolean(workspaceId && userId),
    // Newest first and cut at 50, so older notices stay stored but don't reach the list.
    read: async () =>
      dataOf(
        await supabase
          .from('assistra_notifications')
          .select()
          .eq('workspace_id', workspaceId ?? '')
          .order('created_at', { ascending: false })
          .limit(50),
      ) ?? [],
  })

const changes = ['assistra_notifications'] as const

/** What this person has to hear of. Each reader has notices of their own, which the database writes. */
export function useHelpdeskNotifications() {
  const { workspaceId, userId } = useHelpdesk()
  const query = useQuery(noticesOf(workspaceId, userId))
  useLiveRows('assistra-notices-', changes, 'user_id', userId || undefined)
  // The unread count is taken from these rows, so it can't exceed 50 even if more unread notices
  // are stored.
  const notifications = query.data ?? []
  const own = () => supabase.from('assistra_notifications')
  // Builds a fresh update for each call, limited to unread rows. markAsRead narrows it by id, so a
  // notice that is already read is left untouched.
  const unread = () =>
    own()
      .update({ is_read: true })
      .eq('workspace_id', workspaceId ?? '')
      .eq('is_read', false)
  return {
    notifications,
    query,
    isLoading: query.isLoading,
    unreadCount: notifications.filter(({ is_read }) => !is_read).length,
    markAsRead: (id: string) =>
      write({ run: async () => void dataOf(await unread().eq('id', id)), changes }),
    // Works on the table, not on the loaded list, so unread notices beyond the first 50 are marked
    // as well.
    markAllAsRead: () => write({ run: async () => void dataOf(await unread()), changes }),
    dismiss: (id: string) =>
      write({ run: async () => void dataOf(await own().delete().eq('id', id)), changes }),
    clearAll: () =>
      write({
        run: async () =>
          void dataOf(
            await own()
              .delete()
              .eq('workspace_id', workspaceId ?? ''),
          ),
        changes,
      }),
  }
}
