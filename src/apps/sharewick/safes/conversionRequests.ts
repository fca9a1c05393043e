import { useQuery } from '@tanstack/react-query'
import type { Row } from '#core/data/client.ts'
import { supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { tableQuery } from '#core/data/queries.ts'
import { defineRecords } from '#core/data/records.ts'
import { type ConversionEvent, conversionEvents } from '#lib/equity/history.ts'
import { readActors } from '../records/actors.ts'

export type ConversionRequest = Row<'sharewick_safe_conversion_requests'>

const pendingRecords = defineRecords({
  table: 'sharewick_safe_conversion_requests',
  key: 'sharewick-pending-conversions',
  scope: 'company_id',
  order: [['created_at', 'asc']],
  where: { status: 'pending' },
})

/** Conversions that wait for someone's approval. */
export const usePendingConversions = (companyId: string) => pendingRecords.useList(companyId).rows

/** Who asked for each conversion and who decided it, newest first. */
export function useSafeConversionActivity(companyId: string) {
  return useQuery(
    tableQuery<ConversionEvent[]>({
      key: ['sharewick-safe-conv-audit', companyId],
      tables: ['sharewick_safe_conversion_requests'],
      enabled: Boolean(companyId),
      read: async (signal) => {
        const requests =
          dataOf(
            await supabase
              .from('sharewick_safe_conversion_requests')
              .select()
              .eq('company_id', companyId)
              .order('created_at', { ascending: false })
              .order('id')
              .limit(500)
              .abortSignal(signal),
          ) ?? []
        const people = requests.flatMap(({ requested_by, decided_by }) => [
          requested_by,
          decided_by,
        ])
        return conversionEvents(requests, await readActors(people, signal))
      },
    }),
  )
}
