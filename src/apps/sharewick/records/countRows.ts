import type { SupabaseClient } from '@supabase/supabase-js'
import { type Row, supabase, type TableName } from '#core/data/client.ts'
import { toBackendError } from '#core/data/errors.ts'
import { tableQuery } from '#core/data/queries.ts'

/** How many rows of a table have these values. The rows themselves stay where they are. */
export const countRows = <T extends TableName>(table: T, values: Partial<Row<T>>) =>
  tableQuery<number>({
    key: ['sharewick-count', table, ...Object.entries(values).flat()],
    tables: [table],
    read: async (signal) => {
      // The library can't type a table that is itself a type parameter; the signature does that here.
      const { count, error } = await (supabase as unknown as SupabaseClient)
        .from(table)
        .select('id', { count: 'exact', head: true })
        .match(values)
        .abortSignal(signal)
      if (error) throw toBackendError(error)
      return count ?? 0
    },
  })
