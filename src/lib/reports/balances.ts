import { addDays, type Day } from '../day.ts'
import { type AccountType, isDebitNormal, type LedgerAccount } from '../ledger/accounts.ts'
import { roundTo, sum } from '../number.ts'
import { fiscalYearStart } from './period.ts'

export type ReportAccount = Pick<
  LedgerAccount,
  'id' | 'code' | 'name' | 'account_type' | 'sub_type'
>

export interface PostedSum {
  account_id: string
  debit: number
  credit: number
}

/** Exact to the last digit of any currency, however many amounts there are. */
export const total = (amounts: readonly number[]): number => roundTo(sum(amounts), 3) + 0

/** Debits less credits of each account. */
export function netByAccount(sums: readonly PostedSum[]): Map<string, number> {
  const nets = new Map<string, number>()
  for (const { account_id, debit, credit } of sums) {
    nets.set(account_id, (nets.get(account_id) ?? 0) + debit - credit)
  }
  for (const [id, net] of nets) nets.set(id, roundTo(net, 3) + 0)
  return nets
}

/** By code, those without one first. */
export const byCode = (a: ReportAccount, b: ReportAccount): number =>
  (a.code ?? '').localeCompare(b.code ?? '') || a.name.localeCompare(b.name)

export const isResult = ({ account_type }: Pick<LedgerAccount, 'account_type'>): boolean =>
  account_type === 'revenue' || account_type === 'expense'

/**
 * The periods of a balance on a day. Nobody closes a year: income and costs count from the first day of
 * the fiscal year, and what earlier years earned is theirs to keep.
 */
export function balancePeriods(day: Day, firstMonth: number) {
  const start = fiscalYearStart(day, firstMonth)
  return { earlier: { to: addDays(start, -1) }, year: { from: start, to: day } }
}

export interface BalanceRow {
  account: ReportAccount
  /** Debits less credits. */
  net: number
}

/** What each account holds, and what the company earned in earlier years: above 0 for a profit. */
export function balancesOf(
  accounts: readonly ReportAccount[],
  earlier: readonly PostedSum[],
  year: readonly PostedSum[],
): { rows: BalanceRow[]; earlierEarnings: number; yearEarnings: number } {
  const [before, since] = [netByAccount(earlier), netByAccount(year)]
  const results = accounts.filter(isResult)
  const earned = (nets: Map<string, number>) => total(results.map(({ id }) => -(nets.get(id) ?? 0)))
  return {
    rows: accounts.toSorted(byCode).map((account) => ({
      account,
      net: total([
        isResult(account) ? 0 : (before.get(account.id) ?? 0),
        since.get(account.id) ?? 0,
      ]),
    })),
    earlierEarnings: earned(before),
    yearEarnings: earned(since),
  }
}

export interface BalanceSheetRow {
  id: string | 'earlier' | 'year'
  code: string | null
  name: string
  balance: number
}

/** What the company has, what it owes, and what belongs to its owners. The first equals the other two. */
export function buildBalanceSheet(...books: Parameters<typeof balancesOf>) {
  const { rows, earlierEarnings, yearEarnings } = balancesOf(...books)
  const section = (type: AccountType): BalanceSheetRow[] =>
    rows
      .filter(({ account, net }) => account.account_type === type && net !== 0)
      .map(({ account: { id, code, name }, net }) => ({
        id,
        code,
        name,
        balance: isDebitNormal(type) ? net : -net,
      }))
  const [assets, liabilities] = [section('asset'), section('liability')]
  const equity = [
    ...section('equity'),
    {
      id: 'earlier',
      code: null,
      name: 'Retained Earnings of Earlier Years',
      balance: earlierEarnings,
    },
    { id: 'year', code: null, name: 'Current Year Earnings', balance: yearEarnings },
  ].filter(({ balance }) => balance !== 0)
  const totalOf = (list: readonly BalanceSheetRow[]) => total(list.map(({ balance }) => balance))
  return {
    assets,
    liabilities,
    equity,
    totalAssets: totalOf(assets),
    totalLiabilities: totalOf(liabilities),
    totalEquity: totalOf(equity),
  }
}

export type BalanceSheet = ReturnType<typeof buildBalanceSheet>
