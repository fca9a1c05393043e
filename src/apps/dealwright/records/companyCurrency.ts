import { useQuery } from '@tanstack/react-query'
import { callDatabase } from '#core/data/functions.ts'
import { tableQuery } from '#core/data/queries.ts'

/** The currency of the workspace's books or shares, in which new records begin; null while it has neither. */
export const useCompanyCurrency = (workspaceId: string | undefined) =>
  useQuery(
    tableQuery<string | null>({
      key: ['company-currency', workspaceId ?? null],
      tables: ['ledgra_companies', 'sharewick_companies', 'sharewick_settings'],
      enabled: Boolean(workspaceId),
      read: () => callDatabase('company_currency', { p_workspace_id: workspaceId ?? '' }),
    }),
  )
