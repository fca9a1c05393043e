/*
 * Reads a company's currency from its stored settings. A missing row, a missing value or a code
 * that can't be normalized all give US dollars.
 */
import { normalizeCurrencyCode } from '#lib/currency.ts'
import { readObject } from '#lib/read.ts'
import type { Client } from '../clients.ts'
import { dataOf } from '../dataOf.ts'

/** What the company keeps its books in. */
export async function companyCurrency(db: Client, companyId: string): Promise<string> {
  const data = dataOf(
    await db
      .from('sharewick_settings')
      .select('settings')
      .eq('company_id', companyId)
      .maybeSingle(),
  )
  return normalizeCurrencyCode(readObject(data?.settings).currency) ?? 'USD'
}
