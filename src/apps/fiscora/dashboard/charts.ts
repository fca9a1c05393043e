import { addMonths, type Day, monthNames } from '#lib/day.ts'
import type { ReportAccount } from '#lib/reports/balances.ts'
import { total } from '#lib/reports/balances.ts'
import { isCashAccount } from '#lib/reports/cashFlow.ts'
import type { LedgerSum } from '../ledger/sums.ts'

type Accounts = readonly ReportAccount[]
type Sums = readonly LedgerSum[]

const monthsOf = ({ from, to }: { from: Day; to: Day }): Day[] => {
  const months: Day[] = []
  for (let month = from; month <= to; month = addMonths(from, months.length)) months.push(month)
  return months
}

const monthMark = (month: Day) =>
  `${monthNames[Number(month.slice(5, 7)) - 1]!.slice(0, 3)} ${month.slice(2, 4)}`

/** What accounts gained by debits, or lost, in each month. */
function netByMonth(sums: Sums, accounts: Accounts): Map<string, number> {
  const ids = new Set(accounts.map(({ id }) => id))
  const nets = new Map<string, number>()
  for (const { account_id, month, debit, credit } of sums) {
    if (month && ids.has(account_id)) {
      nets.set(month, total([nets.get(month) ?? 0, debit, -credit]))
    }
  }
  return nets
}

/** The money at the end of each month, and its change. */
export function cashByMonth(
  accounts: Accounts,
  before: Sums,
  within: Sums,
  range: { from: Day; to: Day },
  today: Day,
) {
  const cash = accounts.filter(isCashAccount)
  const ids = new Set(cash.map(({ id }) => id))
  const changes = netByMonth(within, cash)
  let balance = total(
    before
      .filter(({ account_id }) => ids.has(account_id))
      .map(({ debit, credit }) => debit - credit),
  )
  return monthsOf(range)
    .filter((month) => month <= today)
    .map((month) => {
      const change = changes.get(month) ?? 0
      balance = total([balance, change])
      return { month: monthMark(month), balance, change }
    })
}

export function resultByMonth(accounts: Accounts, sums: Sums, range: { from: Day; to: Day }) {
  const income = netByMonth(
    sums,
    accounts.filter((account) => account.account_type === 'revenue'),
  )
  const expense = netByMonth(
    sums,
    accounts.filter((account) => account.account_type === 'expense'),
  )
  return monthsOf(range).map((month) => ({
    month: monthMark(month),
    income: 0 - (income.get(month) ?? 0),
    expenses: expense.get(month) ?? 0,
  }))
}

/** The accounts that cost most, largest first. */
export function topExpenses(accounts: Accounts, sums: Sums, count = 6) {
  const costs = new Map<string, number>()
  for (const { account_id, debit, credit } of sums) {
    costs.set(account_id, (costs.get(account_id) ?? 0) + debit - credit)
  }
  return accounts
    .filter((account) => account.account_type === 'expense')
    .map((account) => ({ account, amount: total([costs.get(account.id) ?? 0]) }))
    .filter(({ amount }) => amount > 0)
    .sort((a, b) => b.amount - a.amount)
    .slice(0, count)
}
