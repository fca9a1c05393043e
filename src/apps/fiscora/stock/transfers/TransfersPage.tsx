import { PackageCheck, Truck } from 'lucide-react'
import { useMemo, useState } from 'react'
import { StatusBadge } from '#core/ui/Badge.tsx'
import { Button } from '#core/ui/Button.tsx'
import { type Column, DataTable } from '#core/ui/DataTable.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { useMay } from '../../access/CapabilityGate.tsx'
import { useCompanyContext } from '../../frame/FinanceAppState.tsx'
import { useFinanceFormats } from '../../frame/formats.ts'
import { EntryLink } from '../kit/EntryLink.tsx'
import { InventoryListHeader, InventoryLoadError } from '../kit/InventoryList.tsx'
import { useWarehouses } from '../kit/pickers.tsx'
import { StockReady } from '../kit/StockReady.tsx'
import { NewTransferDialog } from './NewTransferDialog.tsx'
import { ReceiveTransferDialog } from './ReceiveTransferDialog.tsx'
import { type StockTransfer, transfers } from './transfers.ts'

export default function TransfersPage() {
  const { companyId } = useCompanyContext()
  const { money, day } = useFinanceFormats()
  const canPost = useMay('purchases.post')
  const { nameOf } = useWarehouses()
  const { query } = transfers.useList(companyId)
  const [isAdding, setIsAdding] = useState(false)
  const [received, setReceived] = useState<StockTransfer>()

  const columns = useMemo<Column<StockTransfer>[]>(
    () => [
      {
        id: 'number',
        header: 'Number',
        width: 120,
        sort: (row) => row.transfer_number,
        cell: (row) => row.transfer_number,
      },
      {
        id: 'date',
        spare: 1,
        header: 'Date',
        width: 120,
        sort: (row) => row.transfer_date,
        cell: (row) => day(row.transfer_date),
      },
      { id: 'from', minWidth: 160, header: 'From', cell: (row) => nameOf(row.from_warehouse_id) },
      { id: 'to', minWidth: 160, header: 'To', cell: (row) => nameOf(row.to_warehouse_id) },
      {
        id: 'value',
        spare: 2,
        header: 'Total value',
        width: 130,
        align: 'right',
        sort: (row) => row.total_value,
        cell: (row) => money(row.total_value),
      },
      {
        id: 'transit',
        header: 'In transit',
        width: 130,
        align: 'right',
        sort: (row) => row.in_transit_value,
        cell: (row) => (
          <span className={row.in_transit_value > 0 ? 'font-medium text-warning' : undefined}>
            {money(row.in_transit_value)}
          </span>
        ),
      },
      {
        id: 'status',
        header: 'Status',
        width: 120,
        sort: (row) => row.status,
        cell: ({ status, in_transit_value }) =>
          status === 'issued' ? (
            <StatusBadge tone="primary">On its way</StatusBadge>
          ) : in_transit_value > 0 ? (
            <StatusBadge tone="warning">Short</StatusBadge>
          ) : (
            <StatusBadge tone="success">Received</StatusBadge>
          ),
      },
      {
        id: 'next',
        header: '',
        width: 120,
        hideable: false,
        cell: (row) =>
          row.status === 'issued' ? (
            canPost && (
              <Button variant="outline" size="sm" onClick={() => setReceived(row)}>
                <PackageCheck aria-hidden />
                Receive
              </Button>
            )
          ) : (
            <EntryLink id={row.receive_journal_entry_id} />
          ),
      },
    ],
    [money, day, nameOf, canPost],
  )

  return (
    <>
      <InventoryListHeader
        title="Warehouse Transfers"
        subtitle="Issue stock, hold it in an in-transit account, and post receipt at the destination."
        newLabel="New Transfer"
        onNew={canPost ? () => setIsAdding(true) : undefined}
      />
      {query.error && !query.data ? (
        <InventoryLoadError message="Couldn't load transfers." onRetry={query.refetch} />
      ) : (
        <DataTable
          label="Transfers"
          fill
          columns={columns}
          rows={query.data}
          rowId={({ id }) => id}
          empty={
            <EmptyState
              icon={Truck}
              title="No transfers yet"
              description="Move stock between warehouses with a two-step issue → receive flow that books the GL automatically."
            />
          }
        />
      )}
      {isAdding && (
        <StockReady>
          <NewTransferDialog onClose={() => setIsAdding(false)} />
        </StockReady>
      )}
      {received && (
        <ReceiveTransferDialog transfer={received} onClose={() => setReceived(undefined)} />
      )}
    </>
  )
}
