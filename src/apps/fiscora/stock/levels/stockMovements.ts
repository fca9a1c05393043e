import { useQuery } from '@tanstack/react-query'
import type { Row } from '#core/data/client.ts'
import { supabase } from '#core/data/client.ts'
import { tableQuery } from '#core/data/queries.ts'
import { readAll } from '#core/data/readAll.ts'
import { useCompanyContext } from '../../frame/FinanceAppState.tsx'

const columns =
  'id, company_id, item_id, warehouse_id, movement_date, source_type, source_id, source_line_id, quantity_delta, unit_cost, value_delta, running_quantity, running_avg_cost, description, reference, journal_entry_id'

export type StockMovementRow = Omit<Row<'ledgra_stock_movements'>, 'created_at' | 'created_by'>

export const movementKinds: Record<string, string> = {
  grn: 'Goods receipt',
  sale: 'Delivery',
  sale_return: 'Return',
  transfer_out: 'Transfer out',
  transfer_in: 'Transfer in',
  adjustment: 'Adjustment',
  opening: 'Opening balance',
  landed_cost: 'Landed cost',
  rest: 'Value left over',
}

/** The newest movements of the company that is open. */
export function useStockMovements(limit = 2000) {
  const { companyId } = useCompanyContext()
  return useQuery(
    tableQuery<StockMovementRow[]>({
      key: ['fiscora-stock-movements', companyId, limit],
      tables: ['ledgra_stock_movements'],
      enabled: companyId !== null,
      read: async (signal) => {
        // The server gives out long lists in pages.
        const rows = await readAll(async (from, to) =>
          from >= limit
            ? { data: [], error: null }
            : supabase
                .from('ledgra_stock_movements')
                .select(columns)
                .eq('company_id', companyId!)
                .order('movement_date', { ascending: false })
                // The lines of one document moved at the same moment, one after the other.
                .order('created_at', { ascending: false })
                .order('id', { ascending: false })
                .range(from, Math.min(to, limit - 1))
                .abortSignal(signal),
        )
        return rows
      },
    }),
  )
}

interface MovementFilter {
  search?: string
  from?: string | null
  to?: string | null
  item_id?: string | null
  warehouse_id?: string | null
  source_type?: string | null
}

export function filterStockMovements<
  Movement extends Pick<
    StockMovementRow,
    'item_id' | 'warehouse_id' | 'source_type' | 'movement_date' | 'description' | 'reference'
  >,
>(movements: readonly Movement[], filter: MovementFilter): Movement[] {
  const { item_id, warehouse_id, source_type, from, to } = filter
  const search = (filter.search ?? '').trim().toLowerCase()
  return movements.filter((movement) => {
    const day = movement.movement_date.slice(0, 10)
    const isDated = !Number.isNaN(Date.parse(movement.movement_date))
    return (
      (!item_id || movement.item_id === item_id) &&
      (!warehouse_id || movement.warehouse_id === warehouse_id) &&
      (!source_type || source_type === 'all' || movement.source_type === source_type) &&
      (!isDated || ((!from || day >= from) && (!to || day <= to))) &&
      `${movement.description ?? ''} ${movement.reference ?? ''}`.toLowerCase().includes(search)
    )
  })
}
