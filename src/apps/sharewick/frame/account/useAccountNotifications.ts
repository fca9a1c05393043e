import { useQuery } from '@tanstack/react-query'
import { supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { tableQuery } from '#core/data/queries.ts'
import { write } from '#core/data/write.ts'
import type { EquityNotification } from '../../records/notifications.ts'
import { joinIds } from './companyNames.ts'

const noticesOf = (companyIds: string[]) =>
  tableQuery({
    key: ['sharewick-account-notifications', joinIds(companyIds)],
    tables: ['sharewick_notifications'],
    enabled: companyIds.length > 0,
    read: async (signal) =>
      dataOf(
        await supabase
          .from('sharewick_notifications')
          .select()
          .in('company_id', companyIds)
          .eq('is_dismissed', false)
          .order('triggered_at', { ascending: false })
          .order('id')
          .limit(150)
          .abortSignal(signal),
      ) ?? [],
  })

/** A mark that fails is no news for the user: the notice simply stays as it was. */
const mark = (run: () => PromiseLike<{ data: null; error: unknown }>) =>
  write<void>({
    run: async () => {
      dataOf(await run())
    },
    changes: ['sharewick_notifications'],
    failure: false,
  })

const asRead = { is_read: true }
const markRead = (id: string) =>
  mark(() => supabase.from('sharewick_notifications').update(asRead).eq('id', id))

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
      if (companyIds.length === 0) return
      await mark(() =>
        supabase
          .from('sharewick_notifications')
          .update(asRead)
          .in('company_id', companyIds)
          .eq('is_read', false),
      )
    },
  }
}
