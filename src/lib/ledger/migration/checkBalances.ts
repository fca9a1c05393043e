import { roundTo, sum } from '#lib/number.ts'
import { documentAmounts } from './documentToWrite.ts'
import type { MigrationLookups, MigrationPlan } from './plan.ts'
import type { DocumentRecord, MigrationBundle } from './records.ts'
import { accountOfLine, accountResolver } from './resolveAccount.ts'

export interface BalanceCheck {
  side: 'invoices' | 'bills'
  /** What the documents leave open. */
  documents: number
  /** What the trial balance says. */
  ledger: number
}

const openOf = (documents: readonly DocumentRecord[], currency: string) =>
  roundTo(
    sum(
      documents.map((document) =>
        document.currency === currency ? documentAmounts(document).open : 0,
      ),
    ),
    2,
  )

/** Compares what the documents of an upload leave open with the balances that come along. */
export function checkBalances(
  { invoices, bills }: MigrationBundle,
  { openingEntry, accounts, invoices: newInvoices, bills: newBills }: MigrationPlan,
  lookups: MigrationLookups,
  currency: string,
) {
  const find = accountResolver<{
    id?: string
    code: string | null
    name: string
    sub_type: string | null
  }>([...lookups.accounts, ...accounts.creates])
  const subTypes = new Map(lookups.accounts.map(({ id, sub_type }) => [id, sub_type]))
  /** Debits less credits of all accounts of a sub-type. */
  const balanceOf = (subType: string) =>
    roundTo(
      sum(
        (openingEntry?.lines ?? []).map((line) => {
          const account = accountOfLine(find, line)
          const own =
            account && 'sub_type' in account ? account.sub_type : subTypes.get(account?.id ?? '')
          return own === subType ? line.debit - line.credit : 0
        }),
      ),
      2,
    )

  const checks: BalanceCheck[] = []
  if (openingEntry && invoices.length > 0) {
    const ledger = balanceOf('accounts_receivable')
    checks.push({ side: 'invoices', documents: openOf(invoices, currency), ledger })
  }
  if (openingEntry && bills.length > 0) {
    const ledger = -balanceOf('accounts_payable') + 0
    checks.push({ side: 'bills', documents: openOf(bills, currency), ledger })
  }
  const added = [...newInvoices.creates, ...newBills.creates].filter(
    ({ status }) => status !== 'draft' && status !== 'void',
  )
  return {
    checks,
    /** Documents that the opening balances are too old for. */
    later: openingEntry
      ? added.filter(({ issue_date }) => issue_date > openingEntry.date).length
      : 0,
    needsOpening: added.length > 0 && !openingEntry && !lookups.opening,
  }
}
