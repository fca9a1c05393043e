import { SlidersHorizontal } from 'lucide-react'
import { useMemo, useState } from 'react'
import { Badge, StatusBadge } from '#core/ui/Badge.tsx'
import { type Column, DataTable } from '#core/ui/DataTable.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { capitalize } from '#lib/text.ts'
import { useMay } from '../../access/CapabilityGate.tsx'
import { useCompanyContext } from '../../frame/FinanceAppState.tsx'
import { useFinanceFormats } from '../../frame/formats.ts'
import { EntryLink } from '../kit/EntryLink.tsx'
import { InventoryListHeader, InventoryLoadError } from '../kit/InventoryList.tsx'
import { StockReady } from '../kit/StockReady.tsx'
import { signClass, signed } from '../kit/stock.ts'
import { adjustmentReasons } from './adjustmentRules.ts'
import { adjustments, type InventoryAdjustment } from './adjustments.ts'
import { NewAdjustmentDialog } from './NewAdjustmentDialog.tsx'

export default function AdjustmentsPage() {
  const { companyId } = useCompanyContext()
  const formats = useFinanceFormats()
  const canPost = useMay('purchases.post')
  const { query } = adjustments.useList(companyId)
  const [isAdding, setIsAdding] = useState(false)

  const columns = useMemo<Column<InventoryAdjustment>[]>(
    () => [
      {
        id: 'number',
        header: 'Number',
        width: 130,
        sort: (row) => row.adjustment_number,
        cell: (row) => row.adjustment_number || row.id.slice(0, 8),
      },
      {
        id: 'date',
        header: 'Date',
        width: 120,
        sort: (row) => row.adjustment_date,
        cell: (row) => formats.day(row.adjustment_date),
      },
      {
        id: 'reason',
        header: 'Reason',
        width: 130,
        sort: (row) => row.reason,
        cell: ({ reason }) => {
          const known = adjustmentReasons[reason || 'other']
          return <Badge tone={known?.tone}>{known?.label ?? reason}</Badge>
        },
      },
      {
        id: 'description',
        minWidth: 160,
        spare: 3,
        header: 'Description',
        cell: (row) => row.description || '—',
      },
      {
        id: 'value',
        header: 'Net value Δ',
        width: 140,
        align: 'right',
        sort: (row) => row.total_value_delta,
        cell: ({ total_value_delta: value }) => (
          <span className={signClass(value)}>
            {value ? signed(value, formats.money) : formats.money(0)}
          </span>
        ),
      },
      {
        id: 'status',
        spare: 2,
        header: 'Status',
        width: 100,
        cell: ({ status }) => (
          <StatusBadge tone={status === 'posted' ? 'success' : 'neutral'}>
            {capitalize(status)}
          </StatusBadge>
        ),
      },
      {
        id: 'entry',
        spare: 1,
        header: 'Ledger',
        width: 110,
        cell: (row) => <EntryLink id={row.journal_entry_id} />,
      },
    ],
    [formats],
  )

  const isFailed = query.error !== null && !query.data
  return (
    <>
      <InventoryListHeader
        title="Inventory Adjustments"
        subtitle="Shrinkage, damage, write-offs, found stock, and revaluations — each line posts to the right GL account."
        newLabel="New Adjustment"
        onNew={canPost ? () => setIsAdding(true) : undefined}
      />
      {isFailed ? (
        <InventoryLoadError message="Couldn't load adjustments." onRetry={query.refetch} />
      ) : (
        <DataTable
          label="Adjustments"
          fill
          columns={columns}
          rows={query.data}
          rowId={({ id }) => id}
          empty={
            <EmptyState
              icon={SlidersHorizontal}
              title="No adjustments yet"
              description="Record stock counts, damage write-offs, or found stock. Posting writes the inventory ledger + journal automatically."
            />
          }
        />
      )}
      {isAdding && (
        <StockReady>
          <NewAdjustmentDialog onClose={() => setIsAdding(false)} />
        </StockReady>
      )}
    </>
  )
}
