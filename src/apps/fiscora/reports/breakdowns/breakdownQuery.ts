import { useQuery } from '@tanstack/react-query'
import type { TableName } from '#core/data/client.ts'
import { callDatabase } from '#core/data/functions.ts'
import { tableQuery } from '#core/data/queries.ts'
import { type ReportPeriod, tidyPeriod } from '#lib/reports/period.ts'
import { useCompanyContext } from '../../frame/FinanceAppState.tsx'

type Call = Parameters<typeof callDatabase>[0]

/** A report that a database function works out for a period of the open company. */
export function useBreakdown<Answer>(
  key: string,
  call: Call,
  tables: TableName[],
  period: ReportPeriod = {},
  more: Record<string, unknown> = {},
) {
  const { companyId } = useCompanyContext()
  const { from, to } = tidyPeriod(period)
  return useQuery(
    tableQuery<Answer>({
      key: [key, companyId, from ?? null, to ?? null],
      tables,
      enabled: companyId !== null,
      read: async () =>
        (await callDatabase(call, {
          p_company_id: companyId!,
          ...(from && { p_from: from }),
          ...(to && { p_to: to }),
          ...more,
        } as never)) as Answer,
    }),
  )
}
