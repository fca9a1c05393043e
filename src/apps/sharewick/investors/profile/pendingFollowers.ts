import { supabase } from '#core/data/client.ts'
import { toBackendError } from '#core/data/errors.ts'
import { tableQuery } from '#core/data/queries.ts'

/** How many people ask to follow the company. */
export const pendingFollowers = (companyId: string) =>
  tableQuery<number>({
    key: ['sharewick-company-followers', companyId, 'pending'],
    tables: ['sharewick_company_followers'],
    read: async (signal) => {
      const { count, error } = await supabase
        .from('sharewick_company_followers')
        .select('id', { count: 'exact', head: true })
        .eq('company_id', companyId)
        .eq('status', 'pending')
        .abortSignal(signal)
      if (error) throw toBackendError(error)
      return count ?? 0
    },
  })
