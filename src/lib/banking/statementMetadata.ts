import { findCurrency } from '../currency.ts'
import { type Cell, textOf } from '../tables/cells.ts'

export interface StatementMetadata {
  account_holder: string
  account_number: string
  currency: string
}

/** What follows the colon, or the cell of the name where there is none. */
const afterName = (text: string, cells: readonly string[]) => {
  const pieces = text.split(/:\s*/)
  return pieces.length > 1 ? pieces.slice(1).join(':').trim() : (cells[1] ?? '')
}

/** What the lines above the table say about the account, and a column with the currency of each row. */
export function readStatementMetadata(
  cells: readonly Cell[][],
  headerRow: number,
  currencyColumn: number | null = null,
): StatementMetadata {
  const metadata = { account_holder: '', account_number: '', currency: '' }
  for (const row of cells.slice(0, headerRow)) {
    const filled = row.map(textOf).filter(Boolean)
    const text = filled.join(' ')
    const lower = text.toLowerCase()
    if (/account holder|account name|kontoinhaber/.test(lower)) {
      metadata.account_holder = afterName(text, filled)
    }
    if (/account number|account no|iban|kontonummer/.test(lower)) {
      metadata.account_number = afterName(text, filled)
    }
    const currency = /(?:currency|cur|währung)[:\s]+([a-z]{3})(?![a-z])/.exec(lower)?.[1]
    if (currency) metadata.currency = currency.toUpperCase()
  }
  if (!metadata.currency && currencyColumn !== null) {
    const header = cells[headerRow]?.[currencyColumn]
    const rows = cells.slice(headerRow + 1)
    const all = new Set(rows.map((row) => currencyIn(row[currencyColumn], header)).filter(Boolean))
    if (all.size === 1) metadata.currency = [...all][0]!
  }
  return metadata
}

/**
 * The currency of a row, where the file names one. What was paid in another country's money has a second
 * column, which says nothing about the account.
 */
export function currencyIn(cell: Cell | undefined, header: Cell | undefined): string {
  if (/orig|foreign|target|source|fremd/i.test(textOf(header))) return ''
  return findCurrency(textOf(cell).toUpperCase())?.code ?? ''
}
