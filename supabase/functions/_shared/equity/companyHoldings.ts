/*
 * Gathers a company's current cap table in one object: holders, share classes, currency with its
 * decimals, and the holders that the database names as emptied. The four reads don't depend on
 * each other and run side by side.
 */
import { bookedDigits } from '#lib/currency.ts'
import type { Holdings } from '#lib/equity/capTablePlan.ts'
import type { ShareClass, Shareholder, Stored } from '#lib/equity/records.ts'
import type { Client } from '../clients.ts'
import { dataOf } from '../dataOf.ts'
import { companyCurrency } from './companyCurrency.ts'
import { companyRows } from './companyRows.ts'

/** What every change of the cap table begins with. */
export async function companyHoldings(
  db: Client,
  companyId: string,
): Promise<Holdings & { currency: string }> {
  const rows = companyRows(db, companyId)
  const [shareholders, shareClasses, currency, emptied] = await Promise.all([
    rows<Stored<Shareholder>>('shareholders'),
    rows<Stored<ShareClass>>('share_classes'),
    companyCurrency(db, companyId),
    db.rpc('sharewick_emptied_holders', { p_company_id: companyId }),
  ])
  // The digits are derived from the currency just read, so the two can't disagree within one
  // result.
  return {
    shareholders,
    shareClasses,
    currency,
    // Two decimals for most money, none for the yen.
    digits: bookedDigits(currency),
    emptied: new Set(dataOf(emptied)),
  }
}
