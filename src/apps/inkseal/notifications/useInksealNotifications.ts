import { useQuery } from '@tanstack/react-query'
import { useEffect, useRef } from 'react'
import { type Row, type RowChange, supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { useLiveRows } from '#core/data/liveRows.ts'
import { tableQuery } from '#core/data/queries.ts'
import { write } from '#core/data/write.ts'
import { useAuth } from '#core/session/AuthProvider.tsx'
import { toast } from '#core/ui/toast.tsx'

export type InksealNotification = Row<'inkseal_notifications'>
export type NotificationPreferences = Omit<
  Row<'inkseal_notification_preferences'>,
  'updated_at' | 'timezone'
>

/** What holds until someone has chosen for themselves. */
export const DEFAULT_NOTIFICATION_PREFERENCES: NotificationPreferences = {
  id: 'local',
  user_id: 'local',
  email_on_signed: true,
  email_on_completed: true,
  email_on_declined: true,
  email_on_viewed: false,
  email_on_comment: true,
  email_on_expired: true,
  email_on_assigned: true,
  email_on_failed: true,
  push_enabled: false,
  digest_frequency: 'instant',
  quiet_hours_start: null,
  quiet_hours_end: null,
}

const mostShown = 100

const notificationsOf = (workspaceId: string | undefined, userId: string | undefined) =>
  tableQuery<InksealNotification[]>({
    key: ['inkseal-notifications', workspaceId ?? null, userId ?? null],
    tables: ['inkseal_notifications'],
    enabled: Boolean(workspaceId && userId),
    read: async (signal) =>
      dataOf(
        await supabase
          .from('inkseal_notifications')
          .select()
          .match({ workspace_id: workspaceId, user_id: userId, archived: false })
          .order('created_at', { ascending: false })
          .order('id')
          .limit(mostShown)
          .abortSignal(signal),
      ) ?? [],
  })

const preferencesOf = (userId: string | undefined) =>
  tableQuery<NotificationPreferences | null>({
    key: ['inkseal-notification-preferences', userId ?? null],
    tables: ['inkseal_notification_preferences'],
    enabled: Boolean(userId),
    read: async () =>
      dataOf(
        await supabase
          .from('inkseal_notification_preferences')
          .select()
          .eq('user_id', userId ?? '')
          .maybeSingle(),
      ),
  })

/** Whether something is left to be read. */
export function useHasUnread(workspaceId: string | undefined): boolean {
  const { data } = useQuery(notificationsOf(workspaceId, useAuth().user?.id))
  return data?.some(({ read }) => !read) ?? false
}

/** What happened to agreements, as far as it concerns whoever is signed in. */
export function useInksealNotifications(workspaceId: string | undefined) {
  const userId = useAuth().user?.id
  const own = notificationsOf(workspaceId, userId)
  const query = useQuery(own)
  const stored = useQuery(preferencesOf(userId)).data
  const preferences = stored ?? DEFAULT_NOTIFICATION_PREFERENCES
  const notifications = query.data ?? []
  useLiveRows(['inkseal_notifications'], 'workspace_id', workspaceId, true)
  useAnnounced(query.data, preferences.push_enabled)

  /** Shows the list as it will be, writes it, and takes it back when that fails. */
  const change = (
    update: (list: InksealNotification[]) => InksealNotification[],
    run: () => PromiseLike<{ data: unknown; error: unknown }>,
  ) =>
    write<void>({
      run: async () => void dataOf((await run()) as never),
      changes: ['inkseal_notifications'],
      expect: {
        key: own.queryKey,
        update: (list) => update((list as InksealNotification[]) ?? []),
      },
    })
  const table = () => supabase.from('inkseal_notifications')

  const updatePreferences = (values: Partial<NotificationPreferences>) =>
    write<void>({
      run: async () => {
        const { timeZone } = Intl.DateTimeFormat().resolvedOptions()
        const row = { user_id: userId, ...values, timezone: timeZone }
        dataOf(
          await supabase
            .from('inkseal_notification_preferences')
            .upsert(row as RowChange<'inkseal_notification_preferences'>, {
              onConflict: 'user_id',
            }),
        )
      },
      changes: ['inkseal_notification_preferences'],
      expect: {
        key: preferencesOf(userId).queryKey,
        update: (before) => ({
          ...DEFAULT_NOTIFICATION_PREFERENCES,
          ...(before as object),
          ...values,
        }),
      },
    })

  return {
    notifications,
    preferences,
    query,
    isLoading: query.isLoading,
    unreadCount: notifications.filter(({ read }) => !read).length,
    markRead: (id: string) =>
      change(
        (list) => list.map((one) => (one.id === id ? { ...one, read: true } : one)),
        () => table().update({ read: true }).eq('id', id),
      ),
    markAllRead: () =>
      change(
        (list) => list.map((one) => ({ ...one, read: true })),
        () =>
          table()
            .update({ read: true })
            .match({ workspace_id: workspaceId, user_id: userId, read: false }),
      ),
    archiveNotification: (id: string) =>
      change(
        (list) => list.filter((one) => one.id !== id),
        () => table().update({ archived: true }).eq('id', id),
      ),
    deleteNotification: (id: string) =>
      change(
        (list) => list.filter((one) => one.id !== id),
        () => table().delete().eq('id', id),
      ),
    updatePreferences,
    async requestPushPermission(): Promise<boolean> {
      if (!('Notification' in globalThis)) {
        toast.error('Browser notifications not supported')
        return false
      }
      if ((await Notification.requestPermission()) !== 'granted') {
        toast.error('Notification permission denied')
        return false
      }
      await updatePreferences({ push_enabled: true })
      toast.success('Browser notifications enabled')
      return true
    },
  }
}

/** Tells of what comes in while the list is open. */
function useAnnounced(list: readonly InksealNotification[] | undefined, isPushed: boolean) {
  const known = useRef<Set<string>>(undefined)
  useEffect(() => {
    if (!list) return
    const before = known.current
    known.current = new Set(list.map(({ id }) => id))
    if (!before) return
    for (const { id, title, description, read } of list) {
      if (before.has(id) || read) continue
      toast.info(title, { description: description ?? undefined })
      if (isPushed && 'Notification' in globalThis && Notification.permission === 'granted') {
        new Notification(title, { body: description ?? '', icon: '/favicon.ico' })
      }
    }
  }, [list, isPushed])
}
