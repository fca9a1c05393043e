import { addDays, type Day } from '../day.ts'
import { exactSum, roundTo, toNumber } from '../number.ts'
import { readList, readObject, readText } from '../read.ts'

interface ReceivableLine {
  quantity: number
  quantity_received?: number | null
}

const receivable = ['sent', 'approved', 'partial', 'draft', 'received']

/** Whether goods can come in for an order, and if not, why. */
export function checkPoReceivable(
  { status }: { status: string },
  lines: readonly ReceivableLine[],
): { reason: string; message: string } {
  if (lines.length === 0) {
    return { reason: 'no_lines', message: 'Add lines to this PO before receiving goods.' }
  }
  if (status === 'cancelled') {
    return { reason: 'cancelled', message: 'Cancelled purchase orders cannot receive goods.' }
  }
  if (!receivable.includes(status)) {
    return { reason: 'wrong_status', message: `PO is in '${status}' state.` }
  }
  if (lines.every(({ quantity, quantity_received }) => (quantity_received ?? 0) >= quantity)) {
    return { reason: 'fully_received', message: 'Every PO line has been fully received.' }
  }
  return { reason: 'ok', message: '' }
}

interface ReceiptLine {
  po_line_id: string
  description?: string | null
  received_quantity: number
  outstanding: number
}

export interface ReceiptIssue {
  code: string
  message: string
  po_line_id?: string
}

const exact = (value: number) => roundTo(value, 6)

export function validateReceiptLines(lines: readonly ReceiptLine[]): ReceiptIssue[] {
  const all = lines.reduce((sum, { received_quantity: quantity }) => sum + (quantity || 0), 0)
  const issues: ReceiptIssue[] =
    exact(all) <= 0
      ? [{ code: 'empty_receipt', message: 'Enter at least one received quantity.' }]
      : []
  for (const { po_line_id, description, received_quantity: quantity, outstanding } of lines) {
    const report = (code: string, message: string) => issues.push({ code, message, po_line_id })
    if (!Number.isFinite(quantity)) {
      report('non_finite', `Invalid quantity for ${description || po_line_id}.`)
      continue
    }
    if (quantity < 0) {
      report('negative', `Received quantity for ${description || 'line'} cannot be negative.`)
    }
    if (exact(quantity) > exact(outstanding)) {
      report(
        'over_outstanding',
        `${description || 'Line'}: receiving ${quantity} exceeds outstanding ${outstanding}.`,
      )
    }
  }
  return issues
}

interface ListedReceipt {
  status?: string | null
  po_currency?: string | null
  total_value: number
  receipt_date: Day | null
}

/** What receipts come to, never adding one currency to another. */
export function summariseGoodsReceipts(
  receipts: readonly ListedReceipt[],
  baseCurrency: string | null | undefined,
  now: Day,
) {
  const totalByCurrency: Record<string, number> = {}
  const postedByCurrency: Record<string, number> = {}
  const last30ByCurrency: Record<string, number> = {}
  const countByStatus: Record<string, number> = { posted: 0, draft: 0, cancelled: 0 }
  const countByCurrency: Record<string, number> = {}
  const since = addDays(now, -30)
  for (const receipt of receipts) {
    const status = receipt.status ?? 'draft'
    const currency = (receipt.po_currency || baseCurrency || 'USD').toUpperCase()
    const value = Number.isFinite(receipt.total_value) ? receipt.total_value : 0
    const add = (sums: Record<string, number>, amount: number) => {
      sums[currency] = exactSum([sums[currency] ?? 0, amount])
    }
    countByStatus[status] = (countByStatus[status] ?? 0) + 1
    add(countByCurrency, 1)
    if (status === 'cancelled') continue
    add(totalByCurrency, value)
    if (status === 'posted') add(postedByCurrency, value)
    if (receipt.receipt_date && receipt.receipt_date >= since) add(last30ByCurrency, value)
  }
  return { totalByCurrency, postedByCurrency, last30ByCurrency, countByStatus, countByCurrency }
}

/** The lines of a receipt beside what was ordered, as they are written out, and what they come to. */
export function buildGoodsReceiptRows(lines: unknown, digits = 2) {
  const rows = readList(lines)
    .map(readObject)
    .map((line, index) => {
      const [ordered, received] = [line.ordered_quantity, line.received_quantity].map(toNumber)
      const difference = roundTo(ordered! - received!, 6)
      const unit_cost = toNumber(line.unit_cost)
      return {
        id: readText(line.id, ''),
        position: typeof line.position === 'number' ? line.position : index,
        item_id: readText(line.item_id, '') || null,
        description: readText(line.description, '').trim() || '—',
        ordered: ordered!,
        received: received!,
        short: Math.max(difference, 0),
        over: Math.max(-difference, 0),
        unit_cost,
        value: roundTo(received! * unit_cost, digits),
        is_short: difference > 0,
        is_over: difference < 0,
      }
    })
    .sort((a, b) => a.position - b.position)
  const total = (key: 'ordered' | 'received' | 'short' | 'over' | 'value', digits = 6) =>
    rows.reduce((all, row) => roundTo(all + row[key], digits), 0)
  return {
    rows,
    totals: {
      ordered: total('ordered'),
      received: total('received'),
      short: total('short'),
      over: total('over'),
      value: total('value', 2),
      line_count: rows.length,
      short_line_count: rows.filter(({ is_short }) => is_short).length,
      over_line_count: rows.filter(({ is_over }) => is_over).length,
    },
  }
}
