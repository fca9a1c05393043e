import { type Row, supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { callDatabase } from '#core/data/functions.ts'
import { tableQuery } from '#core/data/queries.ts'
import { readAll } from '#core/data/readAll.ts'
import type { Json } from '#lib/database.generated.ts'
import type { Day } from '#lib/day.ts'
import { roundTo } from '#lib/number.ts'
import { financeToast } from '../../kit/financeToast.ts'
import { changeDocuments } from '../../trade/documents.ts'

const columns = `*, warehouse:ledgra_warehouses (name),
  order:ledgra_purchase_orders (po_number, currency, contact:ledgra_contacts (name, display_name)),
  lines:ledgra_goods_receipt_lines (*, item:ledgra_items (name, sku), order_line:ledgra_purchase_order_lines (quantity, amount))` as const

const receipts = () => supabase.from('ledgra_goods_receipts').select(columns)
type Found = NonNullable<Awaited<ReturnType<typeof receipts>>['data']>[number]

/** What a unit came for: its own cost, else the order's price. */
const costOf = ({ unit_cost, order_line }: Found['lines'][number]) =>
  unit_cost ?? (order_line ? order_line.amount / order_line.quantity : null)

function readReceipt({ order, warehouse, lines, ...receipt }: Found) {
  const own = lines
    .map(({ item, order_line, ...line }) => ({
      ...line,
      unit_cost: costOf({ ...line, item, order_line }),
      item_name: item?.name ?? null,
      item_sku: item?.sku ?? null,
      po_line_quantity: order_line?.quantity ?? null,
    }))
    .sort((a, b) => a.position - b.position)
  return {
    ...receipt,
    po_number: order?.po_number ?? null,
    po_currency: order?.currency ?? null,
    vendor_name: order?.contact?.display_name || order?.contact?.name || null,
    warehouse_name: warehouse?.name ?? null,
    line_count: own.length,
    total_received_qty: roundTo(
      own.reduce((total, line) => total + line.received_quantity, 0),
      6,
    ),
    total_value: roundTo(
      own.reduce((total, line) => total + line.received_quantity * (line.unit_cost ?? 0), 0),
      2,
    ),
    lines: own,
  }
}
export type GoodsReceipt = ReturnType<typeof readReceipt>

const tables = [
  'ledgra_goods_receipts',
  'ledgra_goods_receipt_lines',
  'ledgra_purchase_orders',
] as const

export const goodsReceipts = (companyId: string | null) =>
  tableQuery({
    key: ['fiscora-goods-receipts', 'company', companyId],
    tables: [...tables],
    enabled: companyId !== null,
    read: async () =>
      (
        await readAll((from, to) =>
          receipts()
            .eq('company_id', companyId!)
            .order('receipt_date', { ascending: false })
            .order('created_at', { ascending: false })
            .order('id')
            .range(from, to),
        )
      ).map(readReceipt),
  })

export const goodsReceipt = (receiptId: string | undefined) =>
  tableQuery({
    key: ['fiscora-goods-receipts', 'detail', receiptId ?? null],
    tables: [...tables],
    enabled: receiptId !== undefined,
    read: async (signal) => {
      const found = dataOf(await receipts().eq('id', receiptId!).abortSignal(signal).maybeSingle())
      return found && readReceipt(found)
    },
  })

interface NewReceipt {
  po_id: string
  receipt_date: string
  warehouse_id: string | null
  reference: string | null
  exchange_rate: number | null
  lines: {
    po_line_id: string
    item_id: string | null
    description: string | null
    ordered_quantity: number
    received_quantity: number
    unit_cost?: number
  }[]
}

/** Takes goods in for an order: into stock, the order and the books at once. */
export async function postGoodsReceipt(companyId: string, { lines, ...receipt }: NewReceipt) {
  const posted = (await changeDocuments(() =>
    callDatabase('ledgra_save_document', {
      p_company_id: companyId,
      p_kind: 'goods_receipt',
      p_document: receipt,
      p_lines: lines as Json,
      p_status: 'posted',
    }),
  )) as unknown as Row<'ledgra_goods_receipts'>
  financeToast.success(`Goods receipt ${posted.grn_number} posted`)
  return posted
}

export const takeBackReceipt = (id: string, details: { date?: Day } = {}) =>
  changeDocuments(
    () =>
      callDatabase('ledgra_move_document', {
        p_kind: 'goods_receipt',
        p_id: id,
        p_status: 'cancelled',
        p_details: details,
      }),
    'Goods receipt taken back',
  )
