/*
 * Reads a single contract by its id and keeps it current: the hook listens for changes to that row
 * and serves the query.
 */
import { useQuery } from '@tanstack/react-query'
import { supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { useLiveRows } from '#core/data/liveRows.ts'
import { tableQuery } from '#core/data/queries.ts'
import type { Contract } from './contracts.ts'

/** One contract; null where there is none that the reader may see. */
export const oneContract = (id: string | null | undefined) =>
  tableQuery<Contract | null>({
    key: ['pactora-contract', id ?? null],
    tables: ['pactora_contracts'],
    enabled: Boolean(id),
    // With maybeSingle no matching row gives null instead of an error, which is where the null of
    // the type comes from.
    read: async (signal) =>
      dataOf(
        await supabase
          .from('pactora_contracts')
          .select()
          .eq('id', id ?? '')
          .abortSignal(signal)
          .maybeSingle(),
      ),
  })

export function useContract(id: string | null | undefined) {
  useLiveRows(['pactora_contracts'], 'id', id)
  return useQuery(oneContract(id))
}
