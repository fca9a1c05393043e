import { useQuery } from '@tanstack/react-query'
import { callDatabase } from '#core/data/functions.ts'
import { tableQuery } from '#core/data/queries.ts'
import { readObject } from '#lib/read.ts'

/** Which of these companies are samples. One without stored settings has no entry. */
export const useDemoCompanyFlags = (companyIds: string[]) =>
  useQuery(
    tableQuery({
      key: ['sharewick-demo-flags', companyIds.join('|')],
      tables: ['sharewick_settings'],
      enabled: companyIds.length > 0,
      read: async () => {
        const rows = await callDatabase('sharewick_read_settings', { p_company_ids: companyIds })
        return new Map(
          rows.map(({ company_id, settings }) => [company_id, 'demo' in readObject(settings)]),
        )
      },
    }),
  )
