import { isTotalRow, splitAccountText } from './accountText.ts'
import { sumOf } from './balanceRows.ts'
import type { JournalRecord } from './records.ts'
import { faultText, type ParseOutcome, type SheetTable, sheetRows } from './sheetTable.ts'
import { type DateOrder, roundCents } from './values.ts'

export const journalColumns = {
  date: ['date', 'journal date', 'transaction date', 'entry date'],
  number: [
    'journal number',
    'journal no',
    'journal #',
    'entry number',
    'journal entry number',
    'num',
    'number',
  ],
  reference: ['reference', 'reference number', 'ref'],
  description: [
    'description',
    'memo',
    'memo/description',
    'narration',
    'details',
    'line description',
  ],
  account: [
    'account',
    'account name',
    'account title',
    'gl account',
    'account full name',
    'nominal name',
  ],
  code: ['account code', 'nominal code', 'gl code'],
  debit: ['debit', 'debit amount', 'debits', 'dr'],
  credit: ['credit', 'credit amount', 'credits', 'cr'],
} as const

/** An entry while its lines are being read, with the amounts in it that can't be. */
type OpenEntry = JournalRecord & { faults: string[] }

const rest = ({ lines }: JournalRecord) => Math.abs(sumOf(lines, 'debit') - sumOf(lines, 'credit'))

export function parseJournalRows(table: SheetTable, order: DateOrder): ParseOutcome<JournalRecord> {
  const rows: JournalRecord[] = []
  const errors: string[] = []
  const warnings: string[] = []
  let current: OpenEntry | undefined
  let key = ''

  const finish = () => {
    if (!current) return
    const { faults, ...entry } = current
    const id = entry.entry_number ?? entry.date
    if (faults.length > 0) {
      errors.push(`Journal ${id}: skipped. ${faultText(faults)}`)
    } else if (entry.lines.length < 2) {
      warnings.push(`Journal ${id}: fewer than 2 lines — skipped`)
    } else if (rest(entry) > 0.01 + 1e-9) {
      const [debits, credits] = [sumOf(entry.lines, 'debit'), sumOf(entry.lines, 'credit')]
      errors.push(
        `Journal ${id}: debits (${debits.toFixed(2)}) ≠ credits (${credits.toFixed(2)}) — skipped`,
      )
    } else rows.push(entry)
    current = undefined
  }

  for (const row of sheetRows(table, journalColumns, order)) {
    const [account, number, date] = [row.text('account'), row.text('number'), row.date('date')]
    if ((!account && !date && !number) || isTotalRow(account)) continue
    const [debit, credit] = [row.amount('debit') ?? 0, row.amount('credit') ?? 0]

    const group = number || date || ''
    // Without numbers, an entry ends where it balances.
    const isBalanced =
      current !== undefined &&
      current.lines.length >= 2 &&
      sumOf(current.lines, 'debit') > 0 &&
      rest(current) <= 0.01 + 1e-9
    const begins =
      !number && date && date === current?.date ? isBalanced : group !== '' && group !== key
    if (begins) {
      finish()
      key = group
      if (date) {
        current = {
          entry_number: number || null,
          date,
          reference: row.text('reference') || null,
          description: row.text('description') || null,
          lines: [],
          faults: [],
        }
      } else {
        const error = `Journal ${number}: unreadable date — skipped`
        if (!errors.includes(error)) errors.push(error)
        key = ''
      }
    }
    current?.faults.push(...row.faults)
    if (!current || !account || (debit === 0 && credit === 0)) continue
    const { code, name } = splitAccountText(account)
    current.lines.push({
      account_code: row.text('code') || code,
      account_name: name,
      // An amount below zero belongs to the other side.
      debit: roundCents(Math.max(debit, 0) + Math.max(-credit, 0), table.digits),
      credit: roundCents(Math.max(credit, 0) + Math.max(-debit, 0), table.digits),
      description: row.text('description') || null,
    })
  }
  finish()
  if (rows.length === 0 && errors.length === 0) {
    errors.push(`${table.sheetName}: no journal entries found`)
  }
  return { rows, errors, warnings }
}
