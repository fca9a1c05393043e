import { Warehouse } from 'lucide-react'
import { useMemo, useState } from 'react'
import { type Column, DataTable } from '#core/ui/DataTable.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { Toolbar } from '#core/ui/Page.tsx'
import { SearchField } from '#core/ui/SearchField.tsx'
import { Select } from '#core/ui/Select.tsx'
import { exactSum } from '#lib/number.ts'
import { matchesSearch } from '#lib/text.ts'
import { useMay } from '../../access/CapabilityGate.tsx'
import { useFinanceFormats } from '../../frame/formats.ts'
import { InventoryListHeader, InventoryLoadError } from '../kit/InventoryList.tsx'
import { useWarehouses } from '../kit/pickers.tsx'
import { type StockLocation, useStockLocations } from '../kit/stock.ts'
import { useStockCommands } from './useStockCommands.tsx'

/** What is where and what it cost, down to the value that the inventory account holds. */
export default function StockByWarehouse() {
  const { money, figure, cost } = useFinanceFormats()
  const canPost = useMay('purchases.post')
  const { warehouses } = useWarehouses()
  const { locations, query } = useStockLocations()
  const { commandsOf, dialog } = useStockCommands()
  const [search, setSearch] = useState('')
  const [warehouse, setWarehouse] = useState('')
  const rows = useMemo(
    () =>
      locations.filter(
        (row) =>
          (row.quantity_on_hand !== 0 || row.value !== 0) &&
          (!warehouse || row.warehouse_id === warehouse) &&
          matchesSearch(search, [row.item?.name, row.item?.sku]),
      ),
    [locations, warehouse, search],
  )
  const columns = useMemo<Column<StockLocation>[]>(
    () => [
      {
        id: 'item',
        header: 'Item',
        sort: (row) => row.item?.name,
        cell: (row) => (
          <>
            {row.item?.name}
            {row.item?.sku && (
              <span className="ml-2 text-muted-foreground text-xs">{row.item.sku}</span>
            )}
          </>
        ),
        total: () => 'Total',
      },
      {
        id: 'warehouse',
        header: 'Warehouse',
        width: 180,
        sort: (row) => row.warehouse?.name,
        cell: (row) => row.warehouse?.name,
      },
      {
        id: 'held',
        header: 'On hand',
        width: 120,
        align: 'right',
        sort: (row) => row.quantity_on_hand,
        cell: (row) => figure(row.quantity_on_hand),
      },
      {
        id: 'cost',
        spare: 1,
        header: 'Average cost',
        width: 130,
        align: 'right',
        sort: (row) => row.avg_cost,
        cell: (row) => cost(row.avg_cost),
      },
      {
        id: 'value',
        header: 'Value',
        width: 140,
        align: 'right',
        sort: (row) => row.value,
        cell: (row) => money(row.value),
        total: (shown) => money(exactSum(shown.map(({ value }) => value))),
      },
    ],
    [money, figure, cost],
  )
  return (
    <>
      <InventoryListHeader
        title="Stock by Warehouse"
        subtitle="What is where, at its moving-average cost."
      />
      {query.error && !query.data ? (
        <InventoryLoadError message="Couldn't load stock." onRetry={query.refetch} />
      ) : (
        <>
          <Toolbar>
            <SearchField label="Search stock" value={search} onValueChange={setSearch} />
            <Select
              aria-label="Warehouse"
              className="w-48"
              value={warehouse}
              onValueChange={setWarehouse}
              options={[
                { value: '', label: 'All warehouses' },
                ...warehouses.map(({ id, name }) => ({ value: id, label: name })),
              ]}
            />
          </Toolbar>
          <DataTable
            label="Stock by warehouse"
            fill
            columns={columns}
            rows={query.data && rows}
            rowId={({ id }) => id}
            defaultSort={{ column: 'item', direction: 'asc' }}
            rowCommands={canPost ? commandsOf : undefined}
            empty={
              <EmptyState
                icon={Warehouse}
                title="Nothing in stock"
                description="Goods appear here once they are received, counted or brought in as opening balances."
              />
            }
          />
        </>
      )}
      {dialog}
    </>
  )
}
