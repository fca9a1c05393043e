import { bookedDigits, normalizeCurrencyCode } from '#lib/currency.ts'
import { readObject } from '#lib/read.ts'
import type { Client } from '../clients.ts'
import { dataOf } from '../dataOf.ts'

/** Decimals of the company's money: two for most, none for the yen. */
export async function companyDigits(db: Client, companyId: string): Promise<number> {
  const data = dataOf(
    await db
      .from('sharewick_settings')
      .select('settings')
      .eq('company_id', companyId)
      .maybeSingle(),
  )
  return bookedDigits(normalizeCurrencyCode(readObject(data?.settings).currency) ?? 'USD')
}
