import { useQuery } from '@tanstack/react-query'
import { supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { tableQuery } from '#core/data/queries.ts'
import { threeWayMatch } from '#lib/trade/threeWayMatch.ts'

/** How much of each order line stands on other bills. */
async function billedElsewhere(billId: string, orderId: string, signal: AbortSignal) {
  const found =
    dataOf(
      await supabase
        .from('ledgra_bill_lines')
        .select(
          'po_line_id, quantity, bill:ledgra_bills!inner (status), ordered:ledgra_purchase_order_lines!inner (po_id)',
        )
        .eq('ordered.po_id', orderId)
        .neq('bill_id', billId)
        .neq('bill.status', 'void')
        .abortSignal(signal),
    ) ?? []
  const quantities = new Map<string, number>()
  for (const { po_line_id: id, quantity } of found) {
    if (id) quantities.set(id, (quantities.get(id) ?? 0) + quantity)
  }
  return quantities
}

export interface BilledLine {
  po_line_id?: string | null
  description: string | null
  quantity: number
  unit_price: number
}

/** What a bill is compared with, and its lines as they are stored. */
async function readPapers(billId: string, orderId: string, signal?: AbortSignal) {
  const some = signal ?? new AbortController().signal
  const [ordered, received, billed] = await Promise.all([
    supabase
      .from('ledgra_purchase_order_lines')
      .select('id, description, quantity, unit_price, item:ledgra_items (track_inventory)')
      .eq('po_id', orderId)
      .order('position')
      .abortSignal(some),
    supabase
      .from('ledgra_goods_receipts')
      .select('lines:ledgra_goods_receipt_lines (po_line_id, received_quantity)')
      .eq('po_id', orderId)
      .eq('status', 'posted')
      .abortSignal(some),
    supabase
      .from('ledgra_bill_lines')
      .select('po_line_id, description, quantity, unit_price')
      .eq('bill_id', billId)
      .order('position')
      .abortSignal(some),
  ])
  const lines = dataOf(ordered) ?? []
  const elsewhere = await billedElsewhere(billId, orderId, some)
  const receipts = (dataOf(received) ?? []).flatMap((receipt) =>
    receipt.lines.map((line) => ({
      po_line_id: line.po_line_id,
      quantity: line.received_quantity,
    })),
  )
  // Nobody takes in a service: it counts as come when it was ordered.
  const services = lines
    .filter(
      ({ id, item }) =>
        !item?.track_inventory && !receipts.some(({ po_line_id }) => po_line_id === id),
    )
    .map(({ id, quantity }) => ({ po_line_id: id, quantity }))
  return { lines, elsewhere, came: [...receipts, ...services], billed: dataOf(billed) ?? [] }
}

function match(
  { lines, elsewhere, came }: Awaited<ReturnType<typeof readPapers>>,
  billed: readonly BilledLine[],
) {
  const own = billed.map((line) => ({
    ...line,
    // A line that names none of the order's goes by what it says.
    po_line_id: line.po_line_id ?? line.description,
  }))
  const taken = (id: string) => elsewhere.get(id) ?? 0
  return threeWayMatch(
    lines
      .filter(
        ({ id, quantity }) =>
          taken(id) < quantity || own.some(({ po_line_id }) => po_line_id === id),
      )
      .map((line) => ({ ...line, ordered_quantity: line.quantity - taken(line.id) })),
    // What other bills have taken didn't come for this one.
    [
      ...came,
      ...[...elsewhere].map(([po_line_id, quantity]) => ({ po_line_id, quantity: -quantity })),
    ],
    own,
  )
}

interface Matched {
  billId: string | undefined
  purchaseOrderId: string | null
  /** The bill's lines while they are typed. */
  typed?: readonly BilledLine[]
}

/** A bill beside its order and what came for it. */
export function useThreeWayMatch({ billId, purchaseOrderId, typed }: Matched) {
  const { data, isLoading, refetch } = useQuery(
    tableQuery({
      key: ['fiscora-bill-three-way-match', billId ?? null, purchaseOrderId],
      tables: [
        'ledgra_purchase_order_lines',
        'ledgra_goods_receipts',
        'ledgra_goods_receipt_lines',
        'ledgra_bill_lines',
      ],
      staleTime: 30_000,
      enabled: Boolean(billId && purchaseOrderId),
      read: (signal) => readPapers(billId!, purchaseOrderId!, signal),
    }),
  )
  return { summary: data ? match(data, typed ?? data.billed) : null, isLoading, refetch }
}
