import type { SupabaseClient } from '@supabase/supabase-js'
import type { Client } from './clients.ts'

/** The most rows that one answer of the backend holds. */
const rowLimit = 1000

/** All rows of a company in a table, past the row limit. */
export async function readCompanyRows<Row>(
  db: Client,
  table: string,
  companyId: string,
): Promise<Row[]> {
  const rows: Row[] = []
  for (;;) {
    // The library can't type a table that is only known while this runs.
    const { data, error } = await (db as unknown as SupabaseClient)
      .from(table)
      .select()
      .eq('company_id', companyId)
      .order('id')
      .range(rows.length, rows.length + rowLimit - 1)
    if (error) throw error
    rows.push(...(data as Row[]))
    if (data.length < rowLimit) return rows
  }
}
