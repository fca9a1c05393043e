import { accountColumns } from './accountRows.ts'
import { balanceColumns } from './balanceRows.ts'
import { contactColumns } from './contactRows.ts'
import { documentColumns, withJoined } from './documentColumns.ts'
import { itemColumns } from './itemRows.ts'
import { journalColumns } from './journalRows.ts'
import type { MigrationKind } from './kinds.ts'
import { findColumn } from './sheetTable.ts'

type Headers = readonly string[]

interface KindSignature {
  /** Each group needs one of its headers. */
  required: readonly Headers[]
  supporting: readonly Headers[]
  exclude: Headers
}

const { invoice, bill } = documentColumns
const money = [...journalColumns.debit, ...journalColumns.credit]
const customers = ['customer name', 'customer', 'client name', 'client', 'bill to']
const vendors = ['vendor name', 'vendor', 'supplier name', 'supplier', 'payee']
const ofInvoices = ['invoice number', 'invoice no', 'invoice no.', 'invoice #', 'invoice date']
const ofBills = ['bill number', 'bill no', 'bill no.', 'bill #', 'bill date']
const amounts = [...invoice.total, ...invoice.amount, ...invoice.price]

/** By which headers a kind is known. Where two fit alike, the earlier one is taken. */
export const kindSignatures: Record<MigrationKind, KindSignature> = {
  journals: {
    required: [
      journalColumns.debit,
      journalColumns.credit,
      journalColumns.date,
      [...journalColumns.account, ...journalColumns.code],
    ],
    supporting: [journalColumns.number, journalColumns.description],
    exclude: [],
  },
  trial_balance: {
    required: [balanceColumns.account, balanceColumns.debit, balanceColumns.credit],
    supporting: [],
    exclude: journalColumns.date,
  },
  invoices: {
    required: [invoice.contact, invoice.date, amounts],
    supporting: [ofInvoices, customers, invoice.dueDate],
    exclude: [...money, ...vendors, ...ofBills],
  },
  bills: {
    required: [bill.contact, bill.date, amounts],
    supporting: [ofBills, vendors, bill.dueDate],
    exclude: [...money, ...customers],
  },
  contacts: {
    required: [
      [...contactColumns.name, ...contactColumns.company],
      [
        ...contactColumns.email,
        ...contactColumns.phone,
        ...contactColumns.taxId,
        ...contactColumns.terms,
        'contact type',
      ],
    ],
    supporting: [contactColumns.email, contactColumns.phone],
    exclude: [...money, ...ofInvoices, ...ofBills, ...invoice.date, ...itemColumns.cost],
  },
  items: {
    required: [itemColumns.name, [...itemColumns.price, ...itemColumns.cost, 'sku']],
    supporting: [['sku', 'item code', 'product code'], itemColumns.price],
    exclude: [...money, ...invoice.date, ...contactColumns.email],
  },
  accounts: {
    required: [accountColumns.name, accountColumns.type],
    supporting: [accountColumns.code],
    exclude: [
      ...money,
      ...invoice.date,
      ...contactColumns.email,
      ...contactColumns.phone,
      'sku',
      ...itemColumns.price,
    ],
  },
}

/** Below this a sheet is shown as unknown rather than guessed. */
export const minDetectConfidence = 0.55

const nameHints: Record<MigrationKind, RegExp> = {
  accounts: /chart.?of.?accounts|account list|coa|nominal/,
  contacts: /contact|customer|vendor|supplier|client/,
  items: /item|product|service/,
  invoices: /invoice|receivable/,
  bills: /bill|payable(?!s? aging)/,
  journals: /journal/,
  trial_balance: /trial.?balance|(?<!\w)tb(?!\w)/,
}

/** What a sheet may hold, the likeliest first. */
export function detectSheetKind(
  headers: Headers,
  sheetName: string,
  fileName: string,
): { entity: MigrationKind; confidence: number }[] {
  const has = (group: Headers) => findColumn(headers, withJoined(group)) >= 0
  const names = `${sheetName} ${fileName}`.toLowerCase()
  return Object.entries(kindSignatures)
    .flatMap(([kind, { required, supporting, exclude }]) => {
      const entity = kind as MigrationKind
      if (has(exclude) || !required.every(has)) return []
      const share = supporting.length ? supporting.filter(has).length / supporting.length : 1
      const hint = nameHints[entity].test(names) ? 0.2 : 0
      return [{ entity, confidence: Math.min(0.5 + 0.3 * share + hint, 1) }]
    })
    .sort((a, b) => b.confidence - a.confidence)
}
