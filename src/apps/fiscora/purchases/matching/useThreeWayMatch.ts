import { useQuery } from '@tanstack/react-query'
import { supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { tableQuery } from '#core/data/queries.ts'
import { threeWayMatch } from '#lib/trade/threeWayMatch.ts'

async function readMatch(billId: string, orderId: string | null, signal?: AbortSignal) {
  if (!orderId) return threeWayMatch([], [], [])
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
  return threeWayMatch(
    lines.map((line) => ({ ...line, ordered_quantity: line.quantity })),
    [...receipts, ...services],
    // A line that names none of the order's goes by what it says.
    (dataOf(billed) ?? []).map((line) => ({
      ...line,
      po_line_id: line.po_line_id ?? line.description,
    })),
  )
}

interface Matched {
  billId: string | undefined
  purchaseOrderId: string | null
  enabled?: boolean
}

/** A bill beside its order and what came for it. */
export function useThreeWayMatch({ billId, purchaseOrderId, enabled = true }: Matched) {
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
      enabled: enabled && Boolean(billId),
      read: (signal) => readMatch(billId!, purchaseOrderId, signal),
    }),
  )
  return { summary: data ?? null, isLoading, refetch }
}
