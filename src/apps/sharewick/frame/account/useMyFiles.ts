import { useQuery } from '@tanstack/react-query'
import { supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { tableQuery } from '#core/data/queries.ts'
import { useAuth } from '#core/session/AuthProvider.tsx'
import { joinIds } from './companyNames.ts'

const columns = 'id, title, company_id, file_size, file_url, created_at'

/** What the user uploaded to any of these companies, under the account or from outside by e-mail. */
export function useMyFiles(companyIds: string[]) {
  const { user } = useAuth()
  const query = useQuery(
    tableQuery({
      key: ['sharewick-my-files', user?.id ?? null, joinIds(companyIds)],
      tables: ['sharewick_documents'],
      enabled: Boolean(user),
      read: async (signal) => {
        if (companyIds.length === 0) return []
        const files = supabase
          .from('sharewick_documents')
          .select(columns)
          .in('company_id', companyIds)
          .in(
            'uploaded_by',
            [user?.id, user?.email].filter((name) => name !== undefined),
          )
          .order('created_at', { ascending: false })
          .order('id')
          .limit(200)
        return dataOf(await files.abortSignal(signal)) ?? []
      },
    }),
  )
  return { files: query.data ?? [], isLoading: query.isLoading, query }
}
