import type { SupabaseClient } from '@supabase/supabase-js'
import type { Client } from '../clients.ts'
import { dataOf } from '../dataOf.ts'

/** The most rows that one answer of the backend holds. */
const rowLimit = 1000

/** Reads all rows that a company has of one kind, such as "shareholders", past the row limit. */
export const companyRows =
  (db: Client, companyId: string) =>
  async <Row>(kind: string): Promise<Row[]> => {
    const rows: Row[] = []
    for (;;) {
      // The library can't type a table that is only known while this runs.
      const data = dataOf(
        await (db as unknown as SupabaseClient)
          .from(`sharewick_${kind}`)
          .select()
          .eq('company_id', companyId)
          .order('id')
          .range(rows.length, rows.length + rowLimit - 1),
      )
      rows.push(...(data as Row[]))
      if (data.length < rowLimit) return rows
    }
  }
