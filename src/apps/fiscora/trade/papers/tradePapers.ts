import type { TableName } from '#core/data/client.ts'
import { callDatabase } from '#core/data/functions.ts'
import { tableQuery } from '#core/data/queries.ts'
import { readText } from '#lib/read.ts'
import {
  buildTradePaper,
  readPaperSource,
  type TradePaperKind,
} from '#lib/trade/papers/buildTradePaper.ts'
import type { TradePaper } from '#lib/trade/papers/TradePaper.ts'
import { inlineLogo } from './inlineLogo.ts'

/** What any paper may be read from. */
const tables: TableName[] = [
  'ledgra_companies',
  'ledgra_contacts',
  'ledgra_invoices',
  'ledgra_invoice_templates',
  'ledgra_estimates',
  'ledgra_sales_orders',
  'ledgra_delivery_notes',
  'ledgra_credit_notes',
  'ledgra_retainers',
  'ledgra_bills',
  'ledgra_purchase_orders',
  'ledgra_goods_receipts',
  'ledgra_vendor_credits',
  'ledgra_customer_statements',
]

export interface WrittenPaper {
  paper: TradePaper
  bytes: Uint8Array
  unwritten: string[]
}

/** Writes out papers as one PDF. The writer comes when it is first needed. */
export async function writeTradePaper(
  ...papers: [TradePaper, ...TradePaper[]]
): Promise<WrittenPaper> {
  const { drawTradePaper } = await import('#lib/trade/papers/drawTradePaper.ts')
  const { bytes, unwritten } = await drawTradePaper(...papers)
  return { paper: papers[0], bytes, unwritten }
}

/** Reads a document with everything its paper says, and writes it. */
export async function readTradePaper(
  kind: TradePaperKind,
  id: string,
  change: (document: Record<string, unknown>) => object = () => ({}),
): Promise<WrittenPaper> {
  const source = readPaperSource(await callDatabase('ledgra_paper', { p_kind: kind, p_id: id }))
  Object.assign(source.document, change(source.document))
  const logo = await inlineLogo(readText(source.company.logo_url, ''))
  return writeTradePaper(buildTradePaper(kind, source, logo))
}

export const tradePaperOf = (kind: TradePaperKind, id: string) =>
  tableQuery({ key: ['fiscora-paper', kind, id], tables, read: () => readTradePaper(kind, id) })
