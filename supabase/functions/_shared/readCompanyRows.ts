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
    const { data, error } = await db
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
