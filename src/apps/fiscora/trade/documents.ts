import type { Row, TableName } from '#core/data/client.ts'
import { supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { callDatabase } from '#core/data/functions.ts'
import { queryClient, tableQuery } from '#core/data/queries.ts'
import { readAll } from '#core/data/readAll.ts'
import { removeRow } from '#core/data/records.ts'
import { write } from '#core/data/write.ts'
import type { Sort } from '#core/ui/DataTable.tsx'
import type { Json } from '#lib/database.generated.ts'
import { type Day, localToday } from '#lib/day.ts'
import { containingInGroup } from '#lib/searchPattern.ts'
import { findExchangeRate } from '../currencies/exchangeRates.ts'
import { sayClosed } from '../kit/friendlyErrorMessage.ts'
import { invalidateFinanceSummaries } from '../kit/invalidateFinanceSummaries.ts'

/** The documents with priced lines: where each is kept and what its columns are called. */
export const documentKinds = {
  invoice: {
    label: 'Invoice',
    table: 'ledgra_invoices',
    lines: 'ledgra_invoice_lines',
    parent: 'invoice_id',
    number: 'invoice_number',
    date: 'issue_date',
  },
  estimate: {
    label: 'Estimate',
    table: 'ledgra_estimates',
    lines: 'ledgra_estimate_lines',
    parent: 'estimate_id',
    number: 'estimate_number',
    date: 'issue_date',
  },
  sales_order: {
    label: 'Sales order',
    table: 'ledgra_sales_orders',
    lines: 'ledgra_sales_order_lines',
    parent: 'order_id',
    number: 'order_number',
    date: 'issue_date',
  },
  credit_note: {
    label: 'Credit note',
    table: 'ledgra_credit_notes',
    lines: 'ledgra_credit_note_lines',
    parent: 'credit_note_id',
    number: 'credit_number',
    date: 'issue_date',
  },
  bill: {
    label: 'Bill',
    table: 'ledgra_bills',
    lines: 'ledgra_bill_lines',
    parent: 'bill_id',
    number: 'bill_number',
    date: 'issue_date',
  },
  purchase_order: {
    label: 'Purchase order',
    table: 'ledgra_purchase_orders',
    lines: 'ledgra_purchase_order_lines',
    parent: 'po_id',
    number: 'po_number',
    date: 'order_date',
  },
} as const

export type DocumentKind = keyof typeof documentKinds
type Kinds = typeof documentKinds
export type DocumentRow<K extends DocumentKind> = Row<Kinds[K]['table']>
export type DocumentLine<K extends DocumentKind> = Row<Kinds[K]['lines']>
/** A document as a list shows it. */
export type Listed<K extends DocumentKind> = DocumentRow<K> & {
  contact_name: string | null
  contact_email: string | null
}

/** What a document's posting changes beside itself: whatever shows one of these is read again. */
const followers: readonly TableName[] = [
  'ledgra_contacts',
  'ledgra_invoice_payments',
  'ledgra_bill_payments',
  'ledgra_credit_uses',
  'ledgra_goods_receipts',
  'ledgra_goods_receipt_lines',
  'ledgra_vendor_credits',
  'ledgra_payment_runs',
  'ledgra_payment_run_lines',
  'ledgra_approval_requests',
  'ledgra_delivery_notes',
  'ledgra_delivery_note_lines',
  'ledgra_retainers',
  'ledgra_commission_entries',
  'ledgra_items',
  'ledgra_stock_locations',
  'ledgra_stock_movements',
  'ledgra_journal_entries',
  'ledgra_journal_lines',
  'ledgra_bank_transactions',
  'ledgra_bank_accounts',
  'ledgra_number_sequences',
  'ledgra_audit_log',
]
const everyDocument = Object.values(documentKinds).flatMap(({ table, lines }) => [table, lines])

/** Runs a change of documents and has everything read again that it may have moved. */
export async function changeDocuments<T>(run: () => Promise<T>, success?: string): Promise<T> {
  const result = await write({
    run: () => run().catch(sayClosed),
    changes: [...everyDocument, ...followers],
    success,
  })
  invalidateFinanceSummaries(queryClient)
  return result
}

export interface LineToSave {
  id?: string
  item_id?: string | null
  description: string
  quantity: number
  unit_price: number
  discount_percent?: number
  discount_amount?: number
  tax_rate_id?: string | null
  tax_amount?: number
  account_id?: string | null
  project_id?: string | null
}

/** The lines of a document as those of another one like it. */
export const linesOfCopy = (lines: readonly DocumentLine<DocumentKind>[]): LineToSave[] =>
  lines.map((line) => ({
    item_id: line.item_id,
    description: line.description ?? '',
    quantity: line.quantity,
    unit_price: line.unit_price,
    discount_percent: 'discount_pct' in line ? line.discount_pct : line.discount_percent,
    discount_amount: line.discount_amount,
    tax_rate_id: line.tax_rate_id,
    tax_amount: line.tax_amount,
    account_id: line.account_id,
    project_id: line.project_id,
  }))

/** The rate at which a copy is booked today. Where the company has none, the old document's is the best there is. */
export const rateOfCopy = async (
  companyId: string,
  { currency, exchange_rate }: { currency: string; exchange_rate: number | null },
): Promise<number | null> =>
  exchange_rate && ((await findExchangeRate(companyId, currency, localToday())) ?? exchange_rate)

/** What of a document people write, to tell whether someone else wrote it meanwhile. */
export const writtenParts = ({ document, lines }: WholeDocument<DocumentKind>): string => {
  const { contact_id, currency, exchange_rate, notes, terms, total } = document
  const days = ['issue_date', 'due_date', 'expiry_date', 'order_date', 'expected_date'].map(
    (key) => (document as Record<string, unknown>)[key],
  )
  return JSON.stringify([
    contact_id,
    currency,
    exchange_rate,
    notes,
    terms,
    total,
    days,
    linesOfCopy(lines),
  ])
}

interface SaveOptions {
  /** Taken there in the same transaction: a document that can't be posted isn't saved as sent either. */
  status?: string
  details?: object
  success?: string
}

/**
 * Saves a document with its lines and, when it is new, its number. Totals are the database's to work out.
 * Without lines, those it has stay.
 */
export const saveDocument = <K extends DocumentKind>(
  companyId: string,
  kind: K,
  document: Partial<DocumentRow<K>>,
  lines?: readonly LineToSave[],
  { status, details, success }: SaveOptions = {},
) =>
  changeDocuments(
    async () =>
      (await callDatabase('ledgra_save_document', {
        p_company_id: companyId,
        p_kind: kind,
        p_document: document as Json,
        ...(lines && { p_lines: lines as unknown as Json }),
        ...(status && { p_status: status }),
        ...(details && { p_details: details as Json }),
      })) as unknown as DocumentRow<K>,
    success,
  )

/** Takes a document to its next status, with everything that this posts or moves. */
export const moveDocument = <K extends DocumentKind>(
  kind: K,
  id: string,
  status: string,
  { details, success }: Omit<SaveOptions, 'status'> = {},
) =>
  changeDocuments(
    async () =>
      (await callDatabase('ledgra_move_document', {
        p_kind: kind,
        p_id: id,
        p_status: status,
        ...(details && { p_details: details as Json }),
      })) as unknown as DocumentRow<K>,
    success,
  )

/** Makes the next paper from a document: the order or invoice of an estimate, the bill of an order. */
export const makeNextDocument = <K extends DocumentKind>(
  kind: DocumentKind | 'delivery_note',
  id: string,
  to: K,
  success?: string,
) =>
  changeDocuments(
    async () =>
      (await callDatabase('ledgra_make_next', {
        p_kind: kind,
        p_id: id,
        p_to: to,
      })) as unknown as DocumentRow<K>,
    success,
  )

export interface PaymentEntry {
  /** Under which it is recorded once, however often it is sent. */
  id?: string
  amount: number
  payment_date: string
  payment_method?: string
  reference?: string
  bank_account_id?: string
  exchange_rate?: number
  /** What is more than is owed becomes the contact's credit. */
  keeps_rest?: boolean
}

export const recordDocumentPayment = (
  kind: 'invoice' | 'bill',
  id: string,
  payment: PaymentEntry,
) =>
  changeDocuments(
    async () =>
      (await callDatabase('ledgra_record_payment', {
        p_kind: kind,
        p_id: id,
        p_payment: payment as unknown as Json,
      })) as unknown as DocumentRow<typeof kind>,
    'Payment recorded',
  )

/** Takes a payment back: its entry is reversed, and the document owes the amount again. */
export const deleteDocumentPayment = (
  kind: 'invoice' | 'bill',
  paymentId: string,
  { date }: { date?: Day } = {},
) =>
  changeDocuments(
    () =>
      callDatabase('ledgra_delete_payment', {
        p_kind: kind,
        p_payment_id: paymentId,
        ...(date && { p_date: date }),
      }),
    'Payment deleted',
  )

/** Takes the use of a credit back: its entry is reversed, and both sides are open for the amount again. */
export const takeBackCredit = (useId: string, { date }: { date?: Day } = {}) =>
  changeDocuments(
    () =>
      callDatabase('ledgra_take_back_credit', { p_use_id: useId, ...(date && { p_date: date }) }),
    'Credit taken back',
  )

/** Only a draft goes; anything else is voided. */
export const deleteDraft = (kind: DocumentKind, id: string, success?: string) =>
  changeDocuments(() => removeRow(documentKinds[kind].table, id), success)

export interface DocumentFilter {
  status: string
  /** Found in a document's number. */
  search?: string
  /** Whose documents are found by the search as well. */
  contactIds?: readonly string[]
  /** By one of the document's columns, or by `contact_name`; the newest first without. */
  sort?: Sort
}

/** As many are read at first: few people read further down a list. */
export const listedDocuments = 500

const openStatuses = ['sent', 'viewed', 'partial', 'awaiting_payment']
const todayUtc = () => new Date().toISOString().slice(0, 10)

/** The documents that fit, for whoever asks for a part of them or for their number. */
function fittingDocuments(
  kind: DocumentKind,
  companyId: string,
  { status, search = '', contactIds = [], sort }: DocumentFilter,
  counted = false,
) {
  const { table, number } = documentKinds[kind]
  let query = supabase
    .from(table as 'ledgra_invoices')
    .select(
      '*, contact:ledgra_contacts (name, email)',
      counted ? { count: 'exact', head: true } : {},
    )
    .eq('company_id', companyId)
  if (status === 'overdue') query = query.in('status', openStatuses).lt('due_date', todayUtc())
  else if (status === 'unpaid') query = query.in('status', openStatuses)
  else if (status !== 'all') query = query.eq('status', status)
  if (search.trim()) {
    const named = contactIds.length > 0 ? `,contact_id.in.(${contactIds.join()})` : ''
    query = query.or(`${number}.ilike.${containingInGroup(search.trim())}${named}`)
  }
  if (sort) {
    const column = sort.column === 'contact_name' ? 'contact(name)' : sort.column
    query = query.order(column, { ascending: sort.direction === 'asc', nullsFirst: false })
  }
  return query.order('created_at', { ascending: false }).order('id')
}

const withContact = <K extends DocumentKind>(
  rows: Awaited<ReturnType<typeof fittingDocuments>>['data'],
) =>
  (rows ?? []).map(({ contact, ...row }) => ({
    ...row,
    contact_name: contact?.name ?? null,
    contact_email: contact?.email ?? null,
  })) as unknown as Listed<K>[]

/** Every document that fits, however many there are: for a file. */
export const readEveryDocument = async <K extends DocumentKind>(
  kind: K,
  companyId: string,
  filter: DocumentFilter,
  signal?: AbortSignal,
) =>
  withContact<K>(
    await readAll((from, to) => {
      const page = fittingDocuments(kind, companyId, filter).range(from, to)
      return signal ? page.abortSignal(signal) : page
    }),
  )

/** The first documents that fit, or all of them. */
export const documentsOf = <K extends DocumentKind>(
  kind: K,
  companyId: string | null,
  filter: DocumentFilter,
  all = false,
) =>
  tableQuery<Listed<K>[]>({
    key: [`fiscora-${kind.replace('_', '-')}s`, companyId, filter, all],
    tables: [documentKinds[kind].table, 'ledgra_contacts'],
    enabled: companyId !== null,
    read: async (signal) =>
      all
        ? readEveryDocument(kind, companyId!, filter, signal)
        : withContact<K>(
            dataOf(
              await fittingDocuments(kind, companyId!, filter)
                .limit(listedDocuments)
                .abortSignal(signal),
            ),
          ),
  })

/** How many documents fit. */
export const documentCount = (
  kind: DocumentKind,
  companyId: string | null,
  { sort, ...filter }: DocumentFilter,
  enabled: boolean,
) =>
  tableQuery<number>({
    key: [`fiscora-${kind.replace('_', '-')}-count`, companyId, filter],
    tables: [documentKinds[kind].table],
    enabled: enabled && companyId !== null,
    read: async (signal) => {
      const { count, error } = await fittingDocuments(kind, companyId!, filter, true).abortSignal(
        signal,
      )
      if (error) throw error
      return count ?? 0
    },
  })

export interface DocumentStat {
  status: string
  currency: string
  count: number
  total: number
  due: number
}

export const documentStats = (kind: DocumentKind, companyId: string | null) =>
  tableQuery<DocumentStat[]>({
    key: [`fiscora-${kind.replace('_', '-')}-stats`, companyId],
    tables: [documentKinds[kind].table],
    enabled: companyId !== null,
    read: async () =>
      (await callDatabase('ledgra_document_stats', {
        p_company_id: companyId!,
        p_kind: kind,
      })) as unknown as DocumentStat[],
  })

export interface WholeDocument<K extends DocumentKind> {
  document: Listed<K>
  lines: DocumentLine<K>[]
}

/** One document with its lines. */
export const documentOf = <K extends DocumentKind>(kind: K, id: string | null) => {
  const { table, lines, parent } = documentKinds[kind]
  return tableQuery<WholeDocument<K> | null>({
    key: [`fiscora-${kind.replace('_', '-')}`, id],
    tables: [table, lines, 'ledgra_contacts'],
    enabled: id !== null,
    read: async (signal) => {
      // A line that isn't read here would be lost when the draft is saved.
      const [head, body] = await Promise.all([
        supabase
          .from(table as 'ledgra_invoices')
          .select('*, contact:ledgra_contacts (name, email)')
          .eq('id', id!)
          .abortSignal(signal)
          .maybeSingle(),
        readAll((from, to) =>
          supabase
            .from(lines as 'ledgra_invoice_lines')
            .select()
            .eq(parent as 'invoice_id', id!)
            .order('position')
            .order('id')
            .range(from, to)
            .abortSignal(signal),
        ),
      ])
      const found = dataOf(head)
      if (!found) return null
      const { contact, ...row } = found
      const document = { ...row, contact_name: contact?.name, contact_email: contact?.email }
      return { document, lines: body } as unknown as WholeDocument<K>
    },
  })
}
