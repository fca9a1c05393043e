import { useQuery } from '@tanstack/react-query'
import { supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { tableQuery } from '#core/data/queries.ts'
import { type EquityNotification, markNotices, markRead } from '../../records/notifications.ts'
import { joinIds } from './companyNames.ts'

const noticesOf = (companyIds: string[]) =>
  tableQuery({
    key: ['sharewick-account-notifications', joinIds(companyIds)],
    tables: ['sharewick_notifications'],
    read: async (signal) => {
      if (companyIds.length === 0) return []
      const notices = supabase
        .from('sharewick_notifications')
        .select()
        .in('company_id', companyIds)
        .eq('is_dismissed', false)
        .order('triggered_at', { ascending: false })
        .order('id')
        .limit(150)
      return dataOf(await notices.abortSignal(signal)) ?? []
    },
  })

const none: EquityNotification[] = []

/** The notices of several companies in one list, newest first. */
export function useAccountNotifications(companyIds: string[]) {
  const query = useQuery(noticesOf(companyIds))
  return {
    notifications: query.data ?? none,
    isLoading: query.isLoading,
    query,
    markRead,
    markAllRead: async () => {
      if (companyIds.length > 0) await markNotices('is_read', 'company_id', companyIds)
    },
  }
}
