import { bookedDigits, currencySymbolFor } from '../../currency.ts'
import { type Day, readDay } from '../../day.ts'
import {
  ownTerms,
  readDocumentSettings,
  readDocumentTemplate,
} from '../../ledger/documentTemplates.ts'
import { type InvoiceDesign, normalizeInvoiceDesign } from '../../ledger/invoiceDesign.ts'
import { readLocaleSettings } from '../../ledger/localeSettings.ts'
import { writeDayAs, writeFigure, writeMoney, writePrice } from '../../notation.ts'
import { toNumber } from '../../number.ts'
import {
  isObject,
  type JsonObject,
  readFilled,
  readList,
  readObject,
  readText,
} from '../../read.ts'
import { capitalize } from '../../text.ts'
import { buildEinvoiceBlock } from '../einvoice.ts'
import { buildGoodsReceiptRows } from '../goodsReceipts.ts'
import {
  type PaperLanguage,
  type PaperTexts,
  paperTexts,
  pickDocumentLanguage,
} from './paperTexts.ts'
import type { PaperSum, TradePaper } from './TradePaper.ts'

export type TradePaperKind =
  | 'invoice'
  | 'estimate'
  | 'sales_order'
  | 'delivery_note'
  | 'credit_note'
  | 'retainer'
  | 'receipt'
  | 'bill'
  | 'purchase_order'
  | 'goods_receipt'
  | 'vendor_credit'

/** Everything that a paper says, as the database function `ledgra_paper` answers it. */
export interface PaperSource {
  company: JsonObject
  contact: JsonObject | null
  document: JsonObject
  lines: JsonObject[]
  /** Of the design chosen for this document alone. */
  template: JsonObject | null
  /** Of the papers it belongs to. */
  order_number: string | null
  invoice: JsonObject | null
  account_name: string | null
}

export const readPaperSource = (answer: unknown): PaperSource => {
  const from = readObject(answer)
  const part = (key: string) => (isObject(from[key]) ? from[key] : null)
  return {
    company: readObject(from.company),
    contact: part('contact'),
    document: readObject(from.document),
    lines: readList(from.lines).map(readObject),
    template: part('template'),
    order_number: readFilled(from.order_number) ?? null,
    invoice: part('invoice'),
    account_name: readFilled(from.account_name) ?? null,
  }
}

/** An address as text, one to three lines; nothing where all of it is blank. */
export function formatCompanyAddress(address: unknown): string | undefined {
  if (!isObject(address)) return undefined
  const pick = (...keys: string[]) => keys.map((key) => readFilled(address[key])).find(Boolean)
  const lines = [
    [pick('line1', 'street'), pick('line2')],
    [pick('city'), pick('state', 'region'), pick('postal_code', 'zip')],
    [pick('country')],
  ]
  return (
    lines
      .map((parts) => parts.filter(Boolean).join(', '))
      .filter(Boolean)
      .join('\n') || undefined
  )
}

/** The company's design, with what was chosen for this document alone in front. */
export function designOf(settings: unknown, template: JsonObject | null): InvoiceDesign {
  const own = normalizeInvoiceDesign(readObject(settings).invoice_design)
  return template ? normalizeInvoiceDesign({ ...own, ...template }) : own
}

/** Papers that are no invoices have the look of their own template. */
export function lookOf(settings: unknown, kind: string): InvoiceDesign {
  const { style, accent, font, show_signature } = readDocumentTemplate(settings, kind)
  return designOf(settings, {
    templateId: style,
    accentColor: accent,
    font,
    showSignature: show_signature,
  })
}

/** Figures and signs run from left to right, whatever stands around them. */
const leftToRight = '\u200e'

/**
 * How a company writes amounts and days on papers in a language. In English as in Arabic a comma groups: there
 * "KWD 184,737" would be 184 thousand.
 */
export function paperFormats(settings: unknown, language: PaperLanguage) {
  const locale = readLocaleSettings(readObject(settings).locale)
  const own = {
    ...locale,
    number_format: locale.number_format.endsWith(',56') ? '1,234.56' : locale.number_format,
  } as const
  const mark = language === 'ar' ? leftToRight : ''
  return {
    /** By its code, where its sign is one that few fonts have. */
    money(amount: unknown, currency: string, isPrice?: boolean) {
      const write = isPrice ? writePrice : writeMoney
      const text = write(toNumber(amount), currency, own)
      const symbol = currencySymbolFor(currency)
      const isCommon = /^[\x20-\xff€]+$/.test(symbol)
      return mark + (isCommon ? text : `${currency}\u00a0${text.replace(symbol, '').trim()}`)
    },
    figure: (value: unknown) => mark + writeFigure(toNumber(value), own),
    day(value: unknown) {
      const day = readDay(value)
      if (!day) return ''
      // The names of months are English.
      const isNamed = own.date_format.includes('MMM') && language !== 'en'
      return mark + writeDayAs(day, isNamed ? 'dd/MM/yyyy' : own.date_format)
    },
  }
}

const dayIn = (value: unknown): Day | undefined => readDay(readText(value, '').slice(0, 10))

/** The language of whoever reads it, else the company's. */
export const languageOf = ({ contact, company }: Pick<PaperSource, 'contact' | 'company'>) =>
  pickDocumentLanguage(
    readFilled(contact?.customer_language) ??
      readFilled(company.print_language) ??
      readFilled(readObject(readObject(company.settings).locale).language),
  )

/** The company and its contact, as they stand on every paper. */
export function partiesOf(source: Pick<PaperSource, 'company' | 'contact'>, label?: string) {
  const { company, contact } = source
  const language = languageOf(source)
  const t = paperTexts[language]
  const address = (value: unknown) => formatCompanyAddress(value)?.split('\n') ?? []
  // A paper that was sent keeps its own.
  const returnAddress =
    'return_address' in company
      ? company.return_address
      : readDocumentSettings(company.settings).return_address
  const taxNumber = readFilled(company.tax_registration_number) ?? readFilled(company.tax_id)
  return {
    company: {
      name: readFilled(company.legal_name) ?? readText(company.name, ''),
      lines: [
        ...(readFilled(returnAddress)?.split('\n') ?? address(company.address)),
        ...(taxNumber ? [`${t.taxId}: ${taxNumber}`] : []),
      ],
    },
    ...(contact && {
      party: {
        label: label ?? t.for,
        name: readFilled(contact.display_name) ?? readText(contact.name, ''),
        lines: [
          ...address(contact.billing_address),
          readFilled(contact.email),
          readFilled(contact.tax_id) && `${t.taxId}: ${contact.tax_id}`,
        ].filter((line): line is string => Boolean(line)),
      },
    }),
  }
}

const numberColumns: Record<TradePaperKind, string> = {
  invoice: 'invoice_number',
  estimate: 'estimate_number',
  sales_order: 'order_number',
  delivery_note: 'note_number',
  credit_note: 'credit_number',
  retainer: 'retainer_number',
  receipt: 'receipt_number',
  bill: 'bill_number',
  purchase_order: 'po_number',
  goods_receipt: 'grn_number',
  vendor_credit: 'credit_number',
}

const suppliersPapers: readonly TradePaperKind[] = [
  'bill',
  'purchase_order',
  'goods_receipt',
  'vendor_credit',
]

/** Writes out a document for its reader. */
export function buildTradePaper(
  kind: TradePaperKind,
  source: PaperSource,
  logo?: Uint8Array | string,
): TradePaper {
  const { company, document: d } = source
  const language = languageOf(source)
  const t = paperTexts[language]
  const formats = paperFormats(company.settings, language)
  const { day } = formats
  const currency = currencyOf(source)
  const money = (amount: unknown, isPrice?: boolean) => formats.money(amount, currency, isPrice)
  const template = readDocumentTemplate(company.settings, kind)
  const design =
    kind === 'invoice'
      ? designOf(company.settings, source.template)
      : lookOf(company.settings, kind)
  const { company: from, party } = partiesOf(
    source,
    suppliersPapers.includes(kind) ? t.supplier : undefined,
  )
  const einvoice = kind === 'invoice' ? buildEinvoiceBlock(withSettings(company), d) : undefined
  const isArabic = language === 'ar'
  const fact = (label: string, value: unknown): [string, string][] =>
    readFilled(value) ? [[label, String(value)]] : []

  if (einvoice) {
    // The authority's own name for the number, in place of the general one.
    from.lines = from.lines.filter((line) => !line.startsWith(`${t.taxId}: `))
    for (const { labelEn, labelAr, value } of einvoice.fields) {
      from.lines.push(`${isArabic ? labelAr : labelEn}: ${value}`)
    }
  }
  const titles = einvoice ? [einvoice.docTitleEn, einvoice.docTitleAr] : [t[kind]]
  if (isArabic) titles.reverse()
  const status = readText(d.status, 'draft')
  const isPaid = kind === 'invoice' && status === 'paid' && design.showPaidStamp
  const signature = kind === 'delivery_note' ? t.receivedBy : design.showSignature && t.signature

  return {
    language,
    design,
    title: titles[0] ?? t[kind],
    ...(einvoice?.bilingualTitle && titles[1] && { secondTitle: titles[1] }),
    number: readText(d[numberColumns[kind]], ''),
    company: { ...from, ...(logo && template.show_logo && { logo }) },
    ...(party && { party }),
    facts: [
      ...fact(
        t.date,
        day(
          dayIn(d.issue_date ?? d.order_date ?? d.receipt_date ?? d.payment_date ?? d.created_at),
        ),
      ),
      ...fact(
        { estimate: t.validUntil, purchase_order: t.expected }[kind as string] ?? t.due,
        day(d.due_date ?? d.expiry_date ?? d.expected_date),
      ),
      ...fact(t.shipped, day(d.ship_date)),
      ...fact(t.order, source.order_number),
      ...fact(t.purchase_order, kind === 'goods_receipt' && d.po_number),
      ...fact(t.warehouse, kind === 'goods_receipt' && d.warehouse_name),
      ...fact(t.relatedInvoice, source.invoice?.invoice_number),
      ...fact(t.reference, d.reference),
      ...fact(t.carrier, d.carrier),
      ...fact(t.tracking, d.tracking_number),
      ...fact(t.method, capitalize(readText(d.payment_method, '').replaceAll('_', ' '))),
      ...fact(t.account, kind === 'receipt' && source.account_name),
    ],
    ...tableOf(kind, source, t, design, money, formats.figure),
    sums: sumsOf(kind, source, t, money),
    texts: [
      [t.reason, d.reason],
      [t.description, kind === 'retainer' && d.description],
      [t.notes, d.notes],
      [t.terms, readFilled(d.terms) ?? ownTerms(company.settings, kind)],
    ].flatMap(([title, text]) =>
      readFilled(text) ? [{ title: String(title), text: String(text).trim() }] : [],
    ),
    ...(einvoice?.qrPayload &&
      design.showQr && {
        code: {
          text: einvoice.qrPayload,
          caption: isArabic ? einvoice.qrCaptionAr : einvoice.qrCaptionEn,
        },
      }),
    signatures: signature ? [signature] : [],
    ...(isPaid && { stamp: t.paidStamp }),
    ...(template.show_watermark && { watermark: template.watermark_text }),
    ...(status === 'draft' && kind !== 'receipt' && { watermark: t.draft }),
    ...(['void', 'cancelled'].includes(status) && { watermark: t.void }),
    footer: readFilled(d.footer) ?? (kind === 'invoice' ? design.footerText : template.footer),
  }
}

const withSettings = (company: JsonObject) => ({
  name: readText(company.name, ''),
  legal_name: readText(company.legal_name, ''),
  tax_id: readText(company.tax_id, '') || readText(company.tax_registration_number, ''),
  settings: company.settings,
})

function tableOf(
  kind: TradePaperKind,
  source: PaperSource,
  t: PaperTexts,
  design: InvoiceDesign,
  money: (amount: unknown, isPrice?: boolean) => string,
  figure: (value: unknown) => string,
): Pick<TradePaper, 'columns' | 'rows'> {
  const { lines } = source
  if (lines.length === 0) return { columns: [], rows: [] }
  if (kind === 'goods_receipt') return receivedTable(receivedRows(source), t, money, figure)
  const percentOf = (line: JsonObject) => toNumber(line.discount_percent ?? line.discount_pct)
  const has = (key: string) => lines.some((line) => toNumber(line[key]) !== 0)
  const columns: { title: string; isFigure?: boolean; text: (line: JsonObject) => string }[] = [
    { title: t.description, text: (line) => readText(line.description, '') },
    { title: t.quantity, isFigure: true, text: (line) => figure(line.quantity) },
  ]
  if (kind !== 'delivery_note') {
    columns.push({ title: t.price, isFigure: true, text: (line) => money(line.unit_price, true) })
    if (has('discount_amount')) {
      columns.push({
        title: t.discount,
        isFigure: true,
        text: (line) =>
          percentOf(line)
            ? `${figure(percentOf(line))}%`
            : toNumber(line.discount_amount)
              ? money(line.discount_amount)
              : '',
      })
    }
    if (design.showTaxColumn && has('tax_amount')) {
      columns.push({ title: t.tax, isFigure: true, text: (line) => money(line.tax_amount) })
    }
    columns.push({ title: t.amount, isFigure: true, text: (line) => money(line.amount) })
  }
  return {
    columns: columns.map(({ title, isFigure }) => ({ title, isFigure })),
    rows: lines.map((line) => columns.map(({ text }) => text(line))),
  }
}

const currencyOf = ({ document, company }: PaperSource) =>
  readText(document.currency, '') || readText(company.base_currency, 'USD')

const receivedRows = (source: PaperSource) =>
  buildGoodsReceiptRows(source.lines, bookedDigits(currencyOf(source)))

/** What came beside what was ordered. What is short or too much has a column where there is any. */
function receivedTable(
  { rows, totals }: ReturnType<typeof receivedRows>,
  t: PaperTexts,
  money: (amount: unknown, isPrice?: boolean) => string,
  figure: (value: unknown) => string,
): Pick<TradePaper, 'columns' | 'rows'> {
  type Written = [title: string, text: (row: (typeof rows)[number]) => string, isShown?: boolean]
  const all: Written[] = [
    [t.ordered, (row) => figure(row.ordered)],
    [t.arrived, (row) => figure(row.received)],
    [t.short, (row) => (row.short ? figure(row.short) : ''), totals.short > 0],
    [t.over, (row) => (row.over ? figure(row.over) : ''), totals.over > 0],
    [t.unitCost, (row) => money(row.unit_cost, true)],
    [t.value, (row) => money(row.value)],
  ]
  const columns = all.filter(([, , isShown = true]) => isShown)
  return {
    columns: [{ title: t.description }, ...columns.map(([title]) => ({ title, isFigure: true }))],
    rows: rows.map((row) => [row.description, ...columns.map(([, text]) => text(row))]),
  }
}

function sumsOf(
  kind: TradePaperKind,
  source: PaperSource,
  t: PaperTexts,
  money: (amount: unknown) => string,
): PaperSum[] {
  const { document: d, invoice } = source
  const sum = (label: string, amount: unknown, isMain?: boolean): PaperSum => ({
    label,
    value: money(amount),
    ...(isMain && { isMain }),
  })
  const some = (label: string, amount: unknown) => (toNumber(amount) ? [sum(label, amount)] : [])
  const used = [...some(t.applied, d.amount_applied), ...some(t.refunded, d.amount_refunded)]
  if (kind === 'delivery_note') return []
  if (kind === 'goods_receipt') {
    return [sum(t.total, receivedRows(source).totals.value, true)]
  }
  if (kind === 'receipt') {
    return [
      sum(t.received, d.amount, true),
      ...(invoice
        ? [sum(t.invoiceTotal, invoice.total), sum(t.balanceDue, invoice.amount_due)]
        : []),
    ]
  }
  if (kind === 'retainer' || kind === 'vendor_credit') {
    return [
      sum(t.amount, d.amount, used.length === 0),
      ...used,
      ...(used.length > 0 ? [sum(t.remaining, d.amount_remaining, true)] : []),
    ]
  }
  const isOwed = kind === 'invoice' || kind === 'bill'
  const rest = isOwed
    ? toNumber(d.amount_paid)
      ? [sum(t.paid, d.amount_paid), sum(t.balanceDue, d.amount_due, true)]
      : []
    : used.length > 0
      ? [...used, sum(t.remaining, d.amount_remaining, true)]
      : []
  return [
    ...(toNumber(d.tax_total) ? [sum(t.subtotal, d.subtotal), sum(t.tax, d.tax_total)] : []),
    sum(t.total, d.total, rest.length === 0),
    ...rest,
  ]
}
