import { roundTo } from '../number.ts'

interface Ordered {
  id: string
  description?: string | null
  ordered_quantity: number
  unit_price: number
}
interface Received {
  po_line_id: string | null
  quantity: number
}
interface Billed extends Received {
  unit_price: number
}

export interface MatchDiscrepancy {
  po_line_id: string | null
  code: string
  message: string
  delta?: number
}

/** More than this is told. Prices are compared to the last decimal that a bill can hold. */
const defaults = { quantityAbs: 0, priceAbs: 0 }

const exact = (value: number) => roundTo(value, 6)
const total = (lines: readonly Received[]) =>
  exact(lines.reduce((sum, { quantity }) => sum + quantity, 0))

/** Compares what was ordered, what came and what is billed, line by line of the order. */
export function threeWayMatch(
  orderLines: readonly Ordered[],
  receiptLines: readonly Received[],
  billLines: readonly Billed[],
  options: Partial<typeof defaults> = {},
) {
  const { quantityAbs, priceAbs } = { ...defaults, ...options }
  const discrepancies: MatchDiscrepancy[] = []
  const totals = { po: 0, received: 0, billed: 0 }

  const lines = orderLines.map(({ id, description, ordered_quantity: ordered, unit_price }) => {
    const name = description || id
    const bills = billLines.filter(({ po_line_id }) => po_line_id === id)
    const received = total(receiptLines.filter(({ po_line_id }) => po_line_id === id))
    const billed = total(bills)
    // Of several lines for the same goods, what one of them costs on the average.
    const price =
      bills.length === 0
        ? undefined
        : billed === 0
          ? bills[0]!.unit_price
          : exact(bills.reduce((sum, line) => sum + line.quantity * line.unit_price, 0) / billed)
    const report = (code: string, message: string, delta?: number) =>
      discrepancies.push({ po_line_id: id, code, message, ...(delta !== undefined && { delta }) })

    totals.po = roundTo(totals.po + ordered * unit_price, 3)
    totals.received = roundTo(totals.received + received * unit_price, 3)
    totals.billed = roundTo(totals.billed + billed * (price ?? unit_price), 3)

    if (price === undefined) {
      if (received > 0) {
        report(
          'uninvoiced_receipt',
          `Received ${received} units of ${name} but no bill line yet`,
          received,
        )
      } else report('missing_on_bill', `PO line ${name} not on bill`)
    } else {
      const overReceived = exact(billed - received)
      const overOrdered = exact(billed - ordered)
      const difference = exact(price - unit_price)
      if (overReceived > quantityAbs) {
        report(
          'quantity_over_received',
          `Bill quantity ${billed} exceeds received ${received} for ${name}`,
          overReceived,
        )
      }
      if (overOrdered > quantityAbs) {
        report(
          'quantity_over_ordered',
          `Bill quantity ${billed} exceeds ordered ${ordered} for ${name}`,
          overOrdered,
        )
      }
      if (billed > 0 && Math.abs(difference) > priceAbs) {
        report(
          'price_variance',
          `Unit price ${price} differs from PO ${unit_price} for ${name}`,
          difference,
        )
      }
    }
    return {
      po_line_id: id,
      ordered_quantity: ordered,
      received_quantity: received,
      billed_quantity: billed,
      po_unit_price: unit_price,
      bill_unit_price: price ?? unit_price,
      variance_amount: roundTo(billed * ((price ?? unit_price) - unit_price), 2),
    }
  })

  const known = new Set(orderLines.map(({ id }) => id))
  for (const { po_line_id } of billLines) {
    if (po_line_id === null || !known.has(po_line_id)) {
      discrepancies.push({
        po_line_id,
        code: 'missing_on_po',
        message: `Bill line ${po_line_id} not found on PO`,
      })
    }
  }
  return { matched: discrepancies.length === 0, lines, discrepancies, totals }
}
