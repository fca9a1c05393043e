import { ArrowLeftRight } from 'lucide-react'
import { useMemo, useState } from 'react'
import { type Column, DataTable } from '#core/ui/DataTable.tsx'
import { DatePicker } from '#core/ui/DatePicker.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { Toolbar } from '#core/ui/Page.tsx'
import { SearchField } from '#core/ui/SearchField.tsx'
import { Select } from '#core/ui/Select.tsx'
import { useFinanceFormats } from '../../frame/formats.ts'
import { useItems } from '../items/useItems.ts'
import { EntryLink } from '../kit/EntryLink.tsx'
import { InventoryListHeader, InventoryLoadError } from '../kit/InventoryList.tsx'
import { ItemPicker, useWarehouses } from '../kit/pickers.tsx'
import { signClass, signed } from '../kit/stock.ts'
import {
  filterStockMovements,
  movementKinds,
  type StockMovementRow,
  useStockMovements,
} from './stockMovements.ts'

const everything = {
  search: '',
  source_type: 'all',
  item_id: null as string | null,
  from: null as string | null,
  to: null as string | null,
}

export default function StockMovements() {
  const formats = useFinanceFormats()
  const { items } = useItems()
  const { nameOf } = useWarehouses()
  const query = useStockMovements()
  const [filter, setFilter] = useState(everything)
  const change = (changes: Partial<typeof everything>) =>
    setFilter((before) => ({ ...before, ...changes }))
  const rows = useMemo(
    () => query.data && filterStockMovements(query.data, filter),
    [query.data, filter],
  )
  const names = useMemo(() => new Map(items.map(({ id, name }) => [id, name])), [items])
  const columns = useMemo<Column<StockMovementRow>[]>(
    () => [
      {
        id: 'date',
        header: 'Date',
        width: 100,
        sort: (row) => row.movement_date,
        cell: (row) => formats.day(row.movement_date.slice(0, 10)),
      },
      {
        id: 'item',
        minWidth: 160,
        header: 'Item',
        sort: (row) => names.get(row.item_id),
        cell: (row) => names.get(row.item_id) ?? '—',
      },
      {
        id: 'warehouse',
        spare: 6,
        header: 'Warehouse',
        width: 130,
        cell: (row) => nameOf(row.warehouse_id),
      },
      {
        id: 'kind',
        spare: 7,
        header: 'Movement',
        width: 130,
        sort: (row) => row.source_type,
        cell: (row) => movementKinds[row.source_type] ?? row.source_type,
      },
      {
        id: 'reference',
        spare: 4,
        header: 'Reference',
        width: 110,
        cell: (row) => row.reference || '—',
      },
      {
        id: 'quantity',
        header: 'Quantity',
        width: 100,
        align: 'right',
        sort: (row) => row.quantity_delta,
        cell: ({ quantity_delta: delta }) => (
          <span className={signClass(delta)}>
            {delta > 0 && '+'}
            {delta ? formats.figure(delta) : '—'}
          </span>
        ),
      },
      {
        id: 'cost',
        spare: 3,
        header: 'Unit cost',
        width: 95,
        align: 'right',
        cell: (row) => (row.quantity_delta ? formats.cost(row.unit_cost) : '—'),
      },
      {
        id: 'value',
        header: 'Value',
        width: 110,
        align: 'right',
        sort: (row) => row.value_delta,
        cell: (row) => (row.value_delta ? signed(row.value_delta, formats.money) : '—'),
      },
      {
        id: 'balance',
        spare: 5,
        header: 'Balance',
        width: 85,
        align: 'right',
        cell: (row) => formats.figure(row.running_quantity),
      },
      {
        id: 'average',
        spare: 1,
        header: 'Average after',
        width: 120,
        hidden: true,
        align: 'right',
        cell: (row) => formats.cost(row.running_avg_cost),
      },
      {
        id: 'entry',
        spare: 2,
        header: 'Ledger',
        width: 110,
        hidden: true,
        cell: (row) => <EntryLink id={row.journal_entry_id} />,
      },
    ],
    [formats, names, nameOf],
  )
  return (
    <>
      <InventoryListHeader
        title="Stock Movements"
        subtitle="Everything that came, went or changed its value, the newest first."
      />
      {query.error && !query.data ? (
        <InventoryLoadError message="Couldn't load stock movements." onRetry={query.refetch} />
      ) : (
        <>
          <Toolbar>
            <SearchField
              label="Search movements"
              value={filter.search}
              onValueChange={(search) => change({ search })}
            />
            <Select
              aria-label="Movement"
              className="w-40"
              value={filter.source_type}
              onValueChange={(source_type) => change({ source_type })}
              options={[
                { value: 'all', label: 'All movements' },
                ...Object.entries(movementKinds).map(([value, label]) => ({ value, label })),
              ]}
            />
            <div className="w-48">
              <ItemPicker
                aria-label="Item"
                placeholder="Any item"
                value={filter.item_id}
                onValueChange={(item_id) =>
                  change({ item_id: item_id === filter.item_id ? null : item_id })
                }
              />
            </div>
            <div className="w-36">
              <DatePicker
                aria-label="From"
                value={filter.from}
                onValueChange={(from) => change({ from })}
              />
            </div>
            <div className="w-36">
              <DatePicker
                aria-label="To"
                value={filter.to}
                onValueChange={(to) => change({ to })}
              />
            </div>
          </Toolbar>
          <DataTable
            label="Stock movements"
            fill
            columns={columns}
            rows={rows}
            rowId={({ id }) => id}
            empty={
              <EmptyState
                icon={ArrowLeftRight}
                title={query.data?.length ? 'No movements found' : 'No movements yet'}
                description="Receipts, deliveries, transfers and adjustments leave their trace here."
              />
            }
          />
        </>
      )}
    </>
  )
}
