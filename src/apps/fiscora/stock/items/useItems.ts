import { useMemo } from 'react'
import type { Row } from '#core/data/client.ts'
import { useLiveRows } from '#core/data/liveRows.ts'
import { sortRows } from '#core/ui/sortRows.ts'
import { useCompanyContext } from '../../frame/FinanceAppState.tsx'
import { financeToast } from '../../kit/financeToast.ts'
import { items as records } from '../../trade/choices.ts'
import { isLow } from './itemRules.ts'

export type FinanceItem = Row<'ledgra_items'>

const live = ['ledgra_stock_locations'] as const

/** The catalogue of the company that is open, and what of it is kept in stock. */
export function useItems() {
  const { companyId } = useCompanyContext()
  const { rows, query, isLoading } = records.useList(companyId)
  // As people count: 2 before 10.
  const items = useMemo(() => sortRows(rows, ({ name }) => name, 'asc'), [rows])
  useLiveRows(live, 'company_id', companyId)
  const inventoryItems = useMemo(() => items.filter((item) => item.track_inventory), [items])
  const lowStockItems = useMemo(
    () => inventoryItems.filter((item) => item.is_active && isLow(item)),
    [inventoryItems],
  )
  return {
    items,
    inventoryItems,
    lowStockItems,
    query,
    isLoading,
    isError: query.error !== null && !query.data,
    refetch: query.refetch,
  }
}

export async function toggleActive({
  id,
  name,
  is_active,
}: Pick<FinanceItem, 'id' | 'name' | 'is_active'>) {
  await records.update({ id, is_active })
  financeToast.success(`${name} ${is_active ? 'restored' : 'archived'}`)
}
