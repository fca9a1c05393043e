import { roundTo } from '../number.ts'

interface ConvertibleOrder {
  linked_bill_id?: string | null
  status?: string | null
}

/** Whether an order can become a bill, and if not, why. */
export function canConvertPoToBill(
  { linked_bill_id, status }: ConvertibleOrder,
  lineCount: number,
): { ok: true } | { ok: false; reason: string } {
  const reason = linked_bill_id
    ? 'PO already has a linked bill'
    : lineCount === 0
      ? 'PO has no lines to convert'
      : status === 'cancelled'
        ? 'Cannot convert a cancelled PO'
        : status === 'draft' && 'Send the PO before converting to a bill'
  return reason ? { ok: false, reason } : { ok: true }
}

export interface OrderLine {
  id: string
  description?: string | null
  quantity: number
  unit_price: number
  quantity_received?: number | null
  account_id?: string | null
  item_id?: string | null
  tax_rate_id?: string | null
  tax_amount?: number | null
}

interface CountedLine {
  po_line_id?: string | null
  quantity: number
}

interface BillLinesInput {
  poLines: readonly OrderLine[]
  priorBillLines?: readonly CountedLine[]
  /** Decimals of the order's currency. */
  digits?: number
  grnLines?: readonly CountedLine[]
  capAtReceived?: boolean
}

const quantityOf = (lines: readonly CountedLine[], id: string) => {
  const own = lines.filter(({ po_line_id }) => po_line_id === id)
  return own.length > 0 ? own.reduce((total, { quantity }) => total + quantity, 0) : undefined
}

/** What is left to bill of an order, unless told otherwise no more than has come. Tax goes with the quantity. */
export const buildBillLinesFromPo = ({
  poLines,
  priorBillLines = [],
  grnLines = [],
  capAtReceived = true,
  digits = 2,
}: BillLinesInput) =>
  poLines.flatMap((line) => {
    const billed = quantityOf(priorBillLines, line.id) ?? 0
    const received = quantityOf(grnLines, line.id) ?? line.quantity_received ?? 0
    const open = line.quantity - billed
    const remaining = roundTo(
      capAtReceived ? Math.min(open, Math.max(0, received - billed)) : open,
      6,
    )
    if (remaining <= 0) return []
    return [
      {
        description: line.description ?? '',
        quantity: remaining,
        unit_price: line.unit_price,
        amount: roundTo(remaining * line.unit_price, digits),
        account_id: line.account_id ?? null,
        item_id: line.item_id ?? null,
        tax_rate_id: line.tax_rate_id ?? null,
        tax_amount: roundTo(((line.tax_amount ?? 0) * remaining) / line.quantity, digits),
        po_line_id: line.id,
      },
    ]
  })
