import { useQuery } from '@tanstack/react-query'
import { supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { tableQuery } from '#core/data/queries.ts'
import { readObject } from '#lib/read.ts'

/** Which of these companies are samples. One without stored settings has no entry. */
export const useDemoCompanyFlags = (companyIds: string[]) =>
  useQuery(
    tableQuery({
      key: ['sharewick-demo-flags', companyIds.join('|')],
      tables: ['sharewick_settings'],
      enabled: companyIds.length > 0,
      read: async (signal) => {
        const rows = dataOf(
          await supabase
            .from('sharewick_settings')
            .select('company_id, settings')
            .in('company_id', companyIds)
            .abortSignal(signal),
        )
        return new Map(
          rows?.map(({ company_id, settings }) => [company_id, 'demo' in readObject(settings)]),
        )
      },
    }),
  )
