import type { SupabaseClient } from '@supabase/supabase-js'
import { useQuery } from '@tanstack/react-query'
import { type AnnouncedTable, type Row, supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { useLiveRows } from '#core/data/liveRows.ts'
import { tableQuery } from '#core/data/queries.ts'
import { write } from '#core/data/write.ts'
import { useAuth } from '#core/session/AuthProvider.tsx'
import type { FrameNotice } from './NoticeList.tsx'
import type { NoticesMenuProps } from './NoticesMenu.tsx'

/** A table with a row for each person and notice, as it is told behind the bell. */
export interface NoticeSource<T extends AnnouncedTable> {
  table: T
  /** What a row says besides its title, and where a press on it leads. */
  tell: (
    row: Row<T>,
  ) => Pick<FrameNotice, 'message' | 'severity' | 'event'> & { place?: string | null }
  /** What else is noted on a row when it was read. */
  marks?: () => Partial<Row<T>>
  /** For a table with `snoozed_until`. */
  canSnooze?: boolean
  canDismiss?: boolean
}

interface NoticeRow {
  id: string
  title: string
  is_read: boolean
  created_at: string
}

/**
 * What `app.happened` tells people, of all apps. One of them shows its own:
 * `useNotices(recordNotices, (place) => navigate(`/pactora/${place}`), { app: 'pactora', workspace_id })`.
 */
export const recordNotices: NoticeSource<'notices'> = {
  table: 'notices',
  tell: ({ message, severity, event, place }) => ({ message, severity, event, place }),
  canSnooze: true,
  canDismiss: true,
}

/** The newest notices of whoever is signed in, for the frame's bell. */
export function useNotices<T extends AnnouncedTable>(
  source: NoticeSource<T>,
  open: (place: string) => void,
  /** Only rows with these values: those of one workspace. While one of them is missing, nothing is read. */
  where: Partial<Row<T>> = {},
): NoticesMenuProps & { onDismissAll: () => unknown } {
  const { table, tell, marks, canSnooze, canDismiss } = source
  const userId = useAuth().user?.id
  // Column names are checked where the source is written; here the table may be any.
  const rows = () => (supabase as unknown as SupabaseClient).from(table)
  const query = useQuery(
    tableQuery<(Row<T> & NoticeRow)[]>({
      key: [table, userId ?? null, where],
      tables: [table],
      enabled: Boolean(userId) && !Object.values(where).includes(undefined),
      read: async (signal) => {
        const found = rows().select().match(where).order('created_at', { ascending: false })
        const awake = canSnooze
          ? found.or(`snoozed_until.is.null,snoozed_until.lt.${new Date().toISOString()}`)
          : found
        return dataOf(await awake.order('id').limit(50).abortSignal(signal)) ?? []
      },
    }),
  )
  useLiveRows([table], 'user_id', userId)

  const change = (run: () => PromiseLike<{ data: unknown; error: unknown }>) =>
    write({ run: async () => void dataOf((await run()) as never), changes: [table] })
  const markRead = (only: object) =>
    change(() =>
      rows()
        .update({ ...marks?.(), is_read: true })
        .match({ ...where, ...only, is_read: false }),
    )
  return {
    notices: {
      ...query,
      data: query.data?.map((row) => {
        const { message, severity = 'info', event } = tell(row)
        const { id, title, created_at: at, is_read: isRead } = row
        return { id, title, message, severity, event, at, isRead }
      }),
    },
    onOpen: (id) => {
      void markRead({ id })
      const row = query.data?.find((each) => each.id === id)
      const place = row && tell(row).place
      if (place) open(place)
      return Boolean(place)
    },
    onMarkAllRead: () => markRead({}),
    onDismissAll: () =>
      change(() =>
        rows()
          .delete()
          .match({ ...where, user_id: userId }),
      ),
    ...(canSnooze && {
      onSnooze: (id: string) => {
        const snoozed_until = new Date(Date.now() + 3_600_000).toISOString()
        void change(() => rows().update({ snoozed_until }).eq('id', id))
      },
    }),
    ...(canDismiss && {
      onDismiss: (id: string) => void change(() => rows().delete().eq('id', id)),
    }),
  }
}
