import { bookedDigits } from '#lib/currency.ts'
import { exactSum, roundTo } from '#lib/number.ts'
import { nameKey } from '#lib/text.ts'
import { isTotalRow } from './accountText.ts'
import { currencyIn } from './contactRows.ts'
import { type DocumentWord, findDocumentColumns, mapDocumentStatus } from './documentColumns.ts'
import type { BillRecord, DocumentLineRecord, DocumentRecord, InvoiceRecord } from './records.ts'
import { faultText, type ParseOutcome, type SheetTable, sheetRows } from './sheetTable.ts'
import { type DateOrder, roundCents } from './values.ts'

/** A document as the file gives it, while its rows are being gathered. */
interface FoundDocument {
  number: string
  contact: string
  issueDate: string
  dueDate: string
  currency: string | null
  statusText: string
  /** The totals that its rows name, each with what the row's own line comes to. */
  totals: { total: number; line: number | null }[]
  total: number
  paid: number
  balance: number | null
  notes: string
  lines: DocumentLineRecord[]
  faults: string[]
}

/** Groups the rows of a sheet into documents by their number, wherever they stand. */
export function parseDocumentRows(
  table: SheetTable,
  word: DocumentWord,
  order: DateOrder,
): ParseOutcome<FoundDocument> {
  const errors: string[] = []
  const warnings: string[] = []
  const documents = new Map<string, FoundDocument>()
  const columns = findDocumentColumns(table.headers, word)
  let current: FoundDocument | undefined

  for (const [index, row] of sheetRows(table, columns, order).entries()) {
    const [number, contact, dateText] = [row.text('number'), row.text('contact'), row.text('date')]
    if (isTotalRow(number || contact || dateText) && !row.date('date')) continue
    let key = ''
    if (number) {
      // Two vendors may use the same number; the rows below a document's first may leave out its vendor.
      key = nameKey(number)
      if (word === 'bill') {
        const isSame = current && nameKey(current.number) === key && !contact
        key = `${key} of ${nameKey(isSame ? current!.contact : contact)}`
      }
    } else if (contact || dateText) {
      key = `row ${index}`
    }

    if (key) {
      current = documents.get(key)
      if (!current) {
        const issueDate = row.date('date')
        if (!issueDate) {
          errors.push(`${row.label}: ${word} "${number || contact}" has no readable date`)
          continue
        }
        if (!number) {
          warnings.push(`${row.label}: ${word} has no number — one will be assigned on import`)
        }
        current = {
          number,
          contact,
          issueDate,
          dueDate: row.date('dueDate') ?? issueDate,
          currency: currencyIn(row.text('currency')),
          statusText: row.text('status'),
          totals: [],
          total: 0,
          paid: row.amount('paid') ?? 0,
          balance: row.amount('balance'),
          notes: row.text('notes'),
          lines: [],
          faults: [],
        }
        documents.set(key, current)
      }
    }
    if (!current) continue

    const digits = current.currency ? bookedDigits(current.currency) : table.digits
    const price = row.amount('price')
    const quantity = row.amount('quantity')
    const amount =
      row.amount('amount') ?? (price === null ? null : roundCents(price * (quantity ?? 1), digits))
    // "20% VAT" names a rate and is no amount.
    const tax = row.text('tax').includes('%') ? 0 : (row.amount('tax') ?? 0)
    const total = row.amount('total')
    if (total !== null) {
      current.totals.push({ total, line: amount === null ? null : exactSum([amount, tax]) })
    }
    if (amount !== null) {
      current.lines.push({
        description: row.text('description') || `Imported ${word} line`,
        quantity: quantity ?? 1,
        unit_price:
          price === null
            ? quantity === 0
              ? 0
              : roundCents(amount / (quantity ?? 1), digits)
            : roundTo(price, 6),
        amount: roundCents(amount, digits),
        tax_amount: roundCents(tax, digits),
        account_code: row.text('account') || null,
      })
    }
    current.faults.push(...row.faults)
  }

  const rows = [...documents.values()].filter(({ number, contact, faults }) => {
    if (faults.length > 0)
      errors.push(`${word} "${number || contact}" skipped. ${faultText(faults)}`)
    return faults.length === 0
  })
  const isOfLines = hasLineTotals(rows)
  for (const document of rows) {
    document.total = roundCents(
      isOfLines ? 0 : (document.totals[0]?.total ?? 0),
      document.currency ? bookedDigits(document.currency) : table.digits,
    )
    agreeWithTotal(document, word, !isOfLines && document.totals.length > 0)
  }
  if (rows.length === 0 && errors.length === 0) {
    errors.push(`${table.sheetName}: no ${word} rows found`)
  }
  return { rows, errors, warnings }
}

/** Whether the column of totals holds those of the lines: only documents of several lines tell. */
function hasLineTotals(documents: readonly FoundDocument[]): boolean {
  const telling = documents.filter(({ lines, totals }) => lines.length > 1 && totals.length > 1)
  return (
    telling.length > 0 &&
    telling.every(({ totals }) => totals.every(({ total, line }) => total === line))
  )
}

/** Has the lines come to what the file says the document comes to, so that what is owed is right to the cent. */
function agreeWithTotal(document: FoundDocument, word: DocumentWord, isKnown: boolean) {
  const { lines, number, total } = document
  if (lines.length === 0) {
    lines.push({
      description: `Imported from prior system${number && ` (${number})`}`,
      quantity: 1,
      unit_price: total,
      amount: total,
      tax_amount: 0,
      account_code: null,
    })
    return
  }
  const amounts = exactSum(lines.map(({ amount }) => amount))
  const taxes = exactSum(lines.map(({ tax_amount }) => tax_amount))
  if (!isKnown) {
    document.total = exactSum([amounts, taxes])
    return
  }
  if (taxes !== 0 && amounts === total) {
    // These amounts hold their tax already.
    for (const line of lines) {
      line.amount = exactSum([line.amount, -line.tax_amount])
      line.unit_price = line.quantity ? roundTo(line.amount / line.quantity, 6) : 0
    }
    return
  }
  const rest = exactSum([total, -amounts, -taxes])
  if (rest !== 0) {
    lines.push({
      description: `Tax, shipping and discounts of the whole ${word}`,
      quantity: 1,
      unit_price: rest,
      amount: rest,
      tax_amount: 0,
      account_code: null,
    })
  }
}

function recordOf(found: FoundDocument, word: DocumentWord, usualCurrency: string): DocumentRecord {
  const { total } = found
  const paid = found.paid || (found.balance === null ? 0 : total - found.balance)
  return {
    contact_name: found.contact,
    issue_date: found.issueDate,
    due_date: found.dueDate,
    currency: found.currency ?? usualCurrency,
    status: mapDocumentStatus(found.statusText, word, paid, total),
    amount_paid: roundCents(Math.max(paid, 0), bookedDigits(found.currency ?? usualCurrency)),
    notes: found.notes || null,
    lines: found.lines,
  }
}

/** Documents without a currency are in the usual one, that of the company. */
export function parseInvoiceRows(
  table: SheetTable,
  order: DateOrder,
  usualCurrency = 'USD',
): ParseOutcome<InvoiceRecord> {
  const { rows, ...told } = parseDocumentRows(table, 'invoice', order)
  return {
    ...told,
    rows: rows.map((found) => ({
      invoice_number: found.number,
      ...recordOf(found, 'invoice', usualCurrency),
    })),
  }
}

export function parseBillRows(
  table: SheetTable,
  order: DateOrder,
  usualCurrency = 'USD',
): ParseOutcome<BillRecord> {
  const { rows, ...told } = parseDocumentRows(table, 'bill', order)
  return {
    ...told,
    rows: rows.map((found) => ({
      bill_number: found.number,
      ...recordOf(found, 'bill', usualCurrency),
    })),
  }
}
