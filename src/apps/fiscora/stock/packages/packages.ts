import { useQuery } from '@tanstack/react-query'
import type { Row } from '#core/data/client.ts'
import { supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { callDatabase } from '#core/data/functions.ts'
import { refreshTables, tableQuery } from '#core/data/queries.ts'
import type { Json } from '#lib/database.generated.ts'
import { useCompanyContext } from '../../frame/FinanceAppState.tsx'
import { changeDocuments } from '../../trade/documents.ts'

export type Package = Row<'ledgra_packages'> & {
  order: { order_number: string } | null
  contact: { name: string } | null
  shipments: Row<'ledgra_shipments'>[]
}

export function usePackages() {
  const { companyId } = useCompanyContext()
  return useQuery(
    tableQuery<Package[]>({
      key: ['fiscora', 'packages', companyId],
      tables: ['ledgra_packages', 'ledgra_shipments', 'ledgra_contacts'],
      enabled: companyId !== null,
      read: async (signal) =>
        dataOf(
          await supabase
            .from('ledgra_packages')
            .select(
              '*, order:ledgra_sales_orders (order_number), contact:ledgra_contacts (name), shipments:ledgra_shipments (*)',
            )
            .eq('company_id', companyId!)
            .order('created_at', { ascending: false })
            .limit(500)
            .abortSignal(signal),
        ) as unknown as Package[],
    }),
  )
}

const packable = ['open', 'draft', 'confirmed', 'partial', 'partially_shipped']

export function useOpenSalesOrdersForPacking() {
  const { companyId } = useCompanyContext()
  return useQuery(
    tableQuery({
      key: ['fiscora', 'open-sales-orders-pack', companyId],
      tables: ['ledgra_sales_orders', 'ledgra_contacts'],
      enabled: companyId !== null,
      read: async (signal) =>
        dataOf(
          await supabase
            .from('ledgra_sales_orders')
            .select('id, order_number, issue_date, contact:ledgra_contacts (name, display_name)')
            .eq('company_id', companyId!)
            .in('status', packable)
            .order('created_at', { ascending: false })
            .limit(200)
            .abortSignal(signal),
        ) ?? [],
    }),
  )
}

export const useSalesOrderLinesForPacking = (orderId: string | null) =>
  useQuery(
    tableQuery({
      key: ['fiscora', 'so-lines-pack', orderId],
      tables: ['ledgra_sales_order_lines', 'ledgra_items'],
      enabled: orderId !== null,
      read: async (signal) => {
        const lines =
          dataOf(
            await supabase
              .from('ledgra_sales_order_lines')
              .select(
                'id, description, quantity, shipped_quantity, fulfillment_method, item:ledgra_items (name, sku, quantity_on_hand, track_inventory)',
              )
              .eq('order_id', orderId!)
              .order('position')
              .abortSignal(signal),
          ) ?? []
        return lines
          .map((line) => ({
            ...line,
            remaining: Math.max(0, line.quantity - line.shipped_quantity),
          }))
          .filter((line) => line.remaining > 0 && line.fulfillment_method === 'stock')
      },
    }),
  )

/** Packing and shipping change what delivery notes and orders show too. */
export async function changeFulfilment<T>(run: () => Promise<T>, success: string): Promise<T> {
  const result = await changeDocuments(run, success)
  void refreshTables([
    'ledgra_packages',
    'ledgra_shipments',
    'ledgra_shipment_events',
    'ledgra_delivery_notes',
    'ledgra_sales_returns',
  ])
  return result
}

export const buildPackage = (
  companyId: string,
  details: Record<string, Json>,
  lines: { line_id: string; quantity: number }[],
) =>
  changeFulfilment(
    () =>
      callDatabase('ledgra_build_package', {
        p_company_id: companyId,
        p_package: details,
        p_lines: lines,
      }),
    'Package built from sales order',
  )

export const advancePackage = (
  id: string,
  status: 'shipped' | 'delivered' | 'cancelled',
  shipment?: Record<string, Json>,
) =>
  changeFulfilment(
    () =>
      callDatabase('ledgra_advance_package', {
        p_package_id: id,
        p_status: status,
        ...(shipment && { p_shipment: shipment }),
      }),
    'Package updated',
  )
