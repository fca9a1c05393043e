import { findColumn } from './sheetTable.ts'

export type DocumentWord = 'invoice' | 'bill'

const shared = {
  date: ['issue date', 'date', 'transaction date', 'txn date', 'document date'],
  dueDate: ['due date', 'payment due date', 'payment due', 'due'],
  currency: ['currency', 'currency code'],
  total: [
    'total',
    'total amount',
    'grand total',
    'gross total',
    'amount (total)',
    'gross amount',
    'gross',
    'amount',
  ],
  paid: ['amount paid', 'paid amount', 'amount received', 'total paid', 'payments', 'paid'],
  balance: [
    'balance due',
    'open balance',
    'amount due',
    'amount outstanding',
    'outstanding',
    'outstanding amount',
    'balance',
    'due amount',
  ],
  notes: ['notes', 'note', 'customer notes', 'memo', 'message', 'comments'],
  description: [
    'line description',
    'item description',
    'item desc',
    'memo/description',
    'description',
    'product/service',
    'item name',
    'product',
    'item',
    'details',
  ],
  quantity: ['quantity', 'qty', 'item quantity', 'hours'],
  price: [
    'unit price',
    'unit amount',
    'item price',
    'item rate',
    'rate',
    'price',
    'unit cost',
    'cost',
  ],
  amount: ['line amount', 'item amount', 'line total', 'item total', 'net amount', 'net', 'amount'],
  tax: [
    'tax amount',
    'item tax amount',
    'line tax',
    'sales tax',
    'vat amount',
    'tax',
    'vat',
    'gst',
  ],
  account: ['account', 'account name', 'account code', 'nominal code', 'category'],
} as const

/** The headers under which exports carry the parts of a document, in order of preference. */
export const documentColumns = {
  invoice: {
    ...shared,
    number: [
      'invoice number',
      'invoice no',
      'invoice no.',
      'invoice #',
      'invoice',
      'inv no',
      'document number',
      'transaction number',
      'number',
      'num',
      'no.',
      'no',
    ],
    contact: [
      'customer name',
      'customer',
      'client name',
      'client',
      'contact name',
      'contact',
      'bill to',
      'name',
    ],
    date: ['invoice date', ...shared.date],
    total: ['invoice total', 'invoice amount', ...shared.total],
    status: ['invoice status', 'status', 'payment status', 'state'],
  },
  bill: {
    ...shared,
    number: [
      'bill number',
      'bill no',
      'bill no.',
      'bill #',
      'supplier invoice number',
      'vendor invoice number',
      'invoice number',
      'invoice no',
      'invoice no.',
      'document number',
      'transaction number',
      'number',
      'num',
      'no.',
      'no',
      'reference',
    ],
    contact: [
      'vendor name',
      'vendor',
      'supplier name',
      'supplier',
      'contact name',
      'contact',
      'payee',
      'name',
    ],
    date: ['bill date', 'invoice date', ...shared.date],
    total: ['bill total', 'bill amount', 'invoice total', ...shared.total],
    status: ['bill status', 'status', 'payment status', 'state'],
  },
} satisfies Record<DocumentWord, Record<string, readonly string[]>>

export type DocumentColumn = keyof (typeof documentColumns)['invoice']

/** Some programs write their headers as one word: "InvoiceNumber". */
export const withJoined = (aliases: readonly string[]) => [
  ...aliases,
  ...aliases.map((alias) => alias.replaceAll(' ', '')),
]

/** The position of each part of a document, -1 where the file has none. */
export function findDocumentColumns(
  headers: readonly string[],
  word: DocumentWord,
): Record<DocumentColumn, number> {
  const places = Object.fromEntries(
    Object.entries(documentColumns[word]).map(([column, aliases]) => [
      column,
      findColumn(headers, withJoined(aliases)),
    ]),
  ) as Record<DocumentColumn, number>
  const hasLines = [places.quantity, places.price, places.description].some((place) => place >= 0)
  // A lone "Amount" is that of the line where the file has lines, and of the document where it has none.
  if (places.total === places.amount) places[hasLines ? 'total' : 'amount'] = -1
  return places
}

/** From another program's status to one of ours. Its word counts; where it says nothing, the money does. */
export function mapDocumentStatus(
  text: string,
  word: DocumentWord,
  paid: number,
  total: number,
): string {
  const status = text.toLowerCase()
  if (/draft|pending approval|awaiting approval|submitted/.test(status)) return 'draft'
  if (/void|cancel|deleted|rejected/.test(status)) return 'void'
  if (/part/.test(status)) return 'partial'
  const isUnpaid = /unpaid|not paid|awaiting payment|overdue|open/.test(status)
  if (!isUnpaid && /paid|closed|settled|deposited/.test(status)) return 'paid'
  if (!isUnpaid && total > 0 && paid >= total - 0.005) return 'paid'
  if (paid > 0.005) return 'partial'
  return word === 'invoice' ? 'sent' : 'awaiting_payment'
}
