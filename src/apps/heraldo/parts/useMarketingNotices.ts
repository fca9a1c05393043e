/*
 * Loads a person's latest notices, shapes them for the notices menu, and handles opening one and
 * marking them read. Both ways of marking go through markRead, which names the table it changed.
 * Severity and destination are read from the wording of kind, so renaming a kind can change both.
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

/**
 * The user id is part of the key, so two people on one browser don't share a cached list. Nothing
 * is asked before it is known.
 */
const noticesOf = (userId: string | undefined) =>
  tableQuery<Row<'heraldo_notifications'>[]>({
    key: ['heraldo-notifications', userId ?? null],
    tables: ['heraldo_notifications'],
    enabled: Boolean(userId),
    read: async () =>
      dataOf(
        await supabase
          .from('heraldo_notifications')
          .select()
          // Some are only mailed.
          .eq('is_shown', true)
          .order('created_at', { ascending: false })
          .limit(50),
      ) ?? [],
  })

/** Where notices lead that are about no campaign. */
const places: [kind: RegExp, place: string][] = [
  [/^automation/, 'automations'],
  [/threshold$/, 'alerts'],
  [/subscriber/, 'audiences'],
]

/** What the app has to tell this person: sent, failed, to be reviewed. */
export function useMarketingNotices(): NoticesMenuProps {
  const { user } = useAuth()
  const navigate = useNavigate()
  const query = useQuery(noticesOf(user?.id))
  useLiveRows('hrd-notifications', ['heraldo_notifications'], 'user_id', user?.id)
  // With ids only those are marked, without them whatever is unread. Asking for is_read false
  // keeps the first read_at of a notice that is opened again.
  const markRead = (ids?: string[]) =>
    write({
      run: async () => {
        const change = { is_read: true, read_at: new Date().toISOString() }
        const unread = supabase.from('heraldo_notifications').update(change).eq('is_read', false)
        dataOf(await (ids ? unread.in('id', ids) : unread))
      },
      changes: ['heraldo_notifications'],
    })
  return {
    notices: {
      ...query,
      data: query.data?.map(({ id, kind, title, detail, is_read, created_at }) => ({
        id,
        title,
        message: detail,
        severity: /fail|error|threshold|drop/.test(kind) ? 'warning' : 'info',
        at: created_at,
        isRead: is_read,
      })),
    },
    // Moves on without waiting for the mark. The campaign goes first, then the first pattern that
    // fits: "automation_failed" without a campaign leads to /heraldo/automations. Where nothing
    // fits, the person stays put and the answer is false.
    onOpen: (id) => {
      void markRead([id])
      const notice = query.data?.find((one) => one.id === id)
      const place = notice?.campaign_id
        ? `campaign/${notice.campaign_id}`
        : places.find(([kind]) => kind.test(notice?.kind ?? ''))?.[1]
      if (place) void navigate(`/heraldo/${place}`)
      return Boolean(place)
    },
    onMarkAllRead: () => markRead(),
  }
}
