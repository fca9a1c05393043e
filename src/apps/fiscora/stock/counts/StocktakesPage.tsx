import { ArrowRight, ClipboardCheck } from 'lucide-react'
import { useMemo, useState } from 'react'
import { useFrame } from '#core/frame/useFrame.ts'
import { type Column, DataTable } from '#core/ui/DataTable.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { useMay } from '../../access/CapabilityGate.tsx'
import { useCompanyContext } from '../../frame/FinanceAppState.tsx'
import { useFinanceFormats } from '../../frame/formats.ts'
import { InventoryListHeader, InventoryLoadError } from '../kit/InventoryList.tsx'
import { useWarehouses } from '../kit/pickers.tsx'
import { StockReady } from '../kit/StockReady.tsx'
import { signClass, signed } from '../kit/stock.ts'
import { CountStatusBadge } from './CountStatusBadge.tsx'
import { type StockCount, stockCounts } from './counts.ts'
import { NewStocktakeDialog } from './NewStocktakeDialog.tsx'
import { StocktakeDetail } from './StocktakeDetail.tsx'

/** The list, or the count that the address names. */
export default function StocktakesPage() {
  const { detail, open } = useFrame()
  const { companyId } = useCompanyContext()
  const { money, day } = useFinanceFormats()
  const { nameOf } = useWarehouses()
  const canEdit = useMay('purchases.edit')
  const { query } = stockCounts.useList(companyId)
  const [isAdding, setIsAdding] = useState(false)
  const show = (id?: string) => open(id ? `stock-counts/${id}` : 'stock-counts')

  const columns = useMemo<Column<StockCount>[]>(
    () => [
      {
        id: 'number',
        header: '#',
        width: 130,
        sort: (row) => row.count_number,
        cell: (row) => row.count_number,
      },
      {
        id: 'date',
        spare: 3,
        header: 'Date',
        width: 120,
        sort: (row) => row.count_date,
        cell: (row) => day(row.count_date),
      },
      {
        id: 'warehouse',
        header: 'Warehouse',
        width: 160,
        cell: (row) => nameOf(row.warehouse_id),
      },
      {
        id: 'status',
        header: 'Status',
        width: 120,
        sort: (row) => row.status,
        cell: (row) => <CountStatusBadge status={row.status} />,
      },
      {
        id: 'lines',
        spare: 1,
        header: 'Lines',
        width: 80,
        align: 'right',
        sort: (row) => row.total_lines,
        cell: (row) => row.total_lines,
      },
      {
        id: 'value',
        header: 'Variance value',
        width: 140,
        align: 'right',
        sort: (row) => row.total_variance_value,
        cell: ({ total_variance_value: value }) =>
          value ? <span className={signClass(value)}>{signed(value, money)}</span> : '—',
      },
      { id: 'notes', minWidth: 160, spare: 2, header: 'Notes', cell: (row) => row.notes || '' },
      {
        id: 'open',
        header: '',
        width: 44,
        hideable: false,
        cell: () => <ArrowRight aria-hidden className="size-4 text-muted-foreground" />,
      },
    ],
    [day, money, nameOf],
  )

  const opened = detail && query.data?.find(({ id }) => id === detail)
  if (opened) return <StocktakeDetail count={opened} onClose={() => show()} />
  return (
    <>
      <InventoryListHeader
        title="Stocktakes"
        subtitle="Periodic cycle counts → reason-coded inventory adjustments."
        newLabel="New stocktake"
        onNew={canEdit ? () => setIsAdding(true) : undefined}
      />
      {query.error && !query.data ? (
        <InventoryLoadError message="Couldn't load stocktakes." onRetry={query.refetch} />
      ) : (
        <DataTable
          label="Stocktakes"
          fill
          columns={columns}
          rows={query.data}
          rowId={({ id }) => id}
          onOpen={({ id }) => show(id)}
          empty={
            <EmptyState
              icon={ClipboardCheck}
              title="No stocktakes yet"
              description="Click “New stocktake” to plan one."
            />
          }
        />
      )}
      {isAdding && (
        <StockReady>
          <NewStocktakeDialog onCreated={show} onClose={() => setIsAdding(false)} />
        </StockReady>
      )}
    </>
  )
}
