import { useQuery } from '@tanstack/react-query'
import { callDatabase } from '#core/data/functions.ts'
import { tableQuery } from '#core/data/queries.ts'
import { usePactora } from '../parts/usePactora.ts'

interface Share {
  count: number
  value: number
}

/** What all contracts come to, in the workspace's currency. */
export interface ContractFigures extends Share {
  currency: string
  active: number
  active_value: number
  expiring: number
  /** Of what ends within three months. */
  ending_value: number
  /** Those that contracts are in. */
  currencies: string[]
  /** Currencies without a rate: what is worth something in them is left out of the sums. */
  missing: string[]
  statuses: Record<string, Share>
  types: Record<string, Share>
  /** Drawn up in the last year, and ending in the coming one, by the first day of the month. */
  months: (Share & { month: string })[]
  ends: (Share & { month: string })[]
}

export const contractFigures = (workspaceId: string | undefined) =>
  tableQuery({
    key: ['pactora-figures', workspaceId ?? null],
    tables: ['pactora_contracts', 'dealwright_exchange_rates', 'dealwright_settings'],
    enabled: Boolean(workspaceId),
    read: async () =>
      (await callDatabase('pactora_figures', {
        p_workspace_id: workspaceId ?? '',
      })) as unknown as ContractFigures,
  })

export const useContractFigures = () => useQuery(contractFigures(usePactora().workspaceId))
