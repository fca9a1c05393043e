import type { Row } from '#core/data/client.ts'
import { supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { defineRecords } from '#core/data/records.ts'
import { write } from '#core/data/write.ts'

export type EquityNotification = Row<'sharewick_notifications'>

const notificationRecords = defineRecords({
  table: 'sharewick_notifications',
  key: 'sharewick-notifications',
  scope: 'company_id',
  order: [['triggered_at', 'desc']],
  where: { is_dismissed: false },
  atMost: 100,
})

/**
 * Marks the notices with these ids, or all of these companies. A mark that fails is no news for the
 * user: the notice simply stays as it was.
 */
export const markNotices = (
  mark: 'is_read' | 'is_dismissed',
  column: 'id' | 'company_id',
  ids: readonly string[],
) =>
  write<void>({
    run: async () => {
      const change: Partial<EquityNotification> = { [mark]: true }
      const notices = supabase.from('sharewick_notifications').update(change)
      dataOf(await notices.in(column, ids).eq(mark, false))
    },
    changes: ['sharewick_notifications'],
    failure: false,
  })

export const markRead = (id: string) => markNotices('is_read', 'id', [id])

export function useEquityNotifications(companyId: string | null | undefined) {
  const { rows: notifications, ...list } = notificationRecords.useList(companyId)
  return {
    notifications,
    ...list,
    addNotification: notificationRecords.add,
    markRead,
    markAllRead: async () => {
      if (companyId) await markNotices('is_read', 'company_id', [companyId])
    },
    dismiss: (id: string) => markNotices('is_dismissed', 'id', [id]),
  }
}
