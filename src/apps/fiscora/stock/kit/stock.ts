import { useQuery } from '@tanstack/react-query'
import type { Row, TableName } from '#core/data/client.ts'
import { supabase } from '#core/data/client.ts'
import { queryClient, tableQuery } from '#core/data/queries.ts'
import { readAll } from '#core/data/readAll.ts'
import { write } from '#core/data/write.ts'
import { type StockBalance, stockBalanceKey } from '#lib/trade/applyStockMovement.ts'
import { useCompanyContext } from '../../frame/FinanceAppState.tsx'
import { sayClosed } from '../../kit/friendlyErrorMessage.ts'
import { invalidateFinanceSummaries } from '../../kit/invalidateFinanceSummaries.ts'

/** Whatever moves stock changes these: what shows one of them is read again. */
const followers: readonly TableName[] = [
  'ledgra_items',
  'ledgra_stock_locations',
  'ledgra_stock_movements',
  'ledgra_inventory_adjustments',
  'ledgra_stock_transfers',
  'ledgra_stock_transfer_lines',
  'ledgra_stock_counts',
  'ledgra_stock_count_lines',
  'ledgra_landed_costs',
  'ledgra_journal_entries',
  'ledgra_journal_lines',
  'ledgra_number_sequences',
  'ledgra_audit_log',
]

export async function changeStock<T>(
  run: () => Promise<T>,
  success?: string | ((result: T) => string),
): Promise<T> {
  const result = await write({ run: () => run().catch(sayClosed), changes: followers, success })
  invalidateFinanceSummaries(queryClient)
  return result
}

export type StockLocation = Row<'ledgra_stock_locations'> & {
  item: Pick<Row<'ledgra_items'>, 'name' | 'sku' | 'reorder_point'> | null
  warehouse: Pick<Row<'ledgra_warehouses'>, 'name'> | null
}

/** What each warehouse holds of each item, and what it is worth. */
export function useStockLocations() {
  const { companyId } = useCompanyContext()
  const query = useQuery(
    tableQuery<StockLocation[]>({
      key: ['ledgra_stock_locations', companyId],
      tables: ['ledgra_stock_locations', 'ledgra_items', 'ledgra_warehouses'],
      enabled: companyId !== null,
      read: (signal) =>
        readAll((from, to) =>
          supabase
            .from('ledgra_stock_locations')
            .select(
              '*, item:ledgra_items (name, sku, reorder_point), warehouse:ledgra_warehouses (name)',
            )
            .eq('company_id', companyId!)
            .order('id')
            .range(from, to)
            .abortSignal(signal),
        ) as Promise<StockLocation[]>,
    }),
  )
  return { locations: query.data ?? none, query }
}
const none: StockLocation[] = []

/** The balances from which changes are planned. */
export const balancesOf = (locations: readonly StockLocation[]): Map<string, StockBalance> =>
  new Map(
    locations.map(({ item_id, warehouse_id, quantity_on_hand, avg_cost }) => [
      stockBalanceKey(item_id, warehouse_id),
      { quantity: quantity_on_hand, avg_cost },
    ]),
  )

/** A change with its sign, as in "+$12.50". */
export const signed = (amount: number, money: (amount: number) => string): string =>
  `${amount < 0 ? '-' : '+'}${money(Math.abs(amount))}`

export const signClass = (amount: number): string =>
  amount > 0 ? 'text-success' : amount < 0 ? 'text-destructive' : 'text-muted-foreground'
