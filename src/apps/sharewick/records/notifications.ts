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

/** A mark that fails is no news for the user: the notice simply stays as it was. */
const mark = (change: Partial<EquityNotification>, column: 'id' | 'company_id', value: string) =>
  write<void>({
    run: async () => {
      dataOf(
        await supabase
          .from('sharewick_notifications')
          .update(change)
          .eq(column, value)
          .eq('is_dismissed', false),
      )
    },
    changes: ['sharewick_notifications'],
    failure: false,
  })

export function useEquityNotifications(companyId: string | null | undefined) {
  const { rows: notifications, ...list } = notificationRecords.useList(companyId)
  return {
    notifications,
    ...list,
    addNotification: notificationRecords.add,
    markRead: (id: string) => mark({ is_read: true }, 'id', id),
    markAllRead: async () => {
      if (companyId) await mark({ is_read: true }, 'company_id', companyId)
    },
    dismiss: (id: string) => mark({ is_dismissed: true }, 'id', id),
  }
}
