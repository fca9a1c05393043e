import { exactSum } from '#lib/number.ts'
import { isTotalRow, splitAccountText } from './accountText.ts'
import type { BalanceRecord } from './records.ts'
import { type ParseOutcome, type SheetTable, sheetRows } from './sheetTable.ts'
import { roundCents } from './values.ts'

export const balanceColumns = {
  account: [
    'account',
    'account name',
    'account title',
    'name',
    'account full name',
    'nominal name',
  ],
  code: ['account code', 'code', 'account number', 'nominal code'],
  debit: ['debit', 'debits', 'debit amount', 'dr', 'debit balance', 'net debit', 'closing debit'],
  credit: [
    'credit',
    'credits',
    'credit amount',
    'cr',
    'credit balance',
    'net credit',
    'closing credit',
  ],
} as const

export const sumOf = (lines: readonly BalanceRecord[], side: 'debit' | 'credit'): number =>
  exactSum(lines.map((line) => line[side]))

export function parseTrialBalanceRows(table: SheetTable): ParseOutcome<BalanceRecord> {
  const rows: BalanceRecord[] = []
  const faults: string[] = []
  for (const row of sheetRows(table, balanceColumns)) {
    const account = row.text('account')
    if (!account || isTotalRow(account)) continue
    const [debit, credit] = [row.amount('debit') ?? 0, row.amount('credit') ?? 0]
    faults.push(...row.faults)
    if (debit === 0 && credit === 0) continue
    const { code, name } = splitAccountText(account)
    rows.push({
      account_code: row.text('code') || code,
      account_name: name,
      debit: roundCents(Math.abs(debit), table.digits),
      credit: roundCents(Math.abs(credit), table.digits),
    })
  }
  // Without one of its balances all others would be off by it.
  if (faults.length > 0) return { rows: [], warnings: [], errors: faults }
  if (rows.length === 0) {
    return { rows, warnings: [], errors: [`${table.sheetName}: no trial balance rows found`] }
  }
  const [debits, credits] = [sumOf(rows, 'debit'), sumOf(rows, 'credit')]
  const rest = Math.abs(exactSum([debits, -credits]))
  const warnings =
    rest > 0.02
      ? [
          `Trial balance is off by ${rest.toFixed(2)} (debits ${debits.toFixed(2)} vs credits ${credits.toFixed(2)}). A balancing line to Retained Earnings will be added.`,
        ]
      : []
  return { rows, warnings, errors: [] }
}
