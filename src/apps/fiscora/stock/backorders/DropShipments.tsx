import { useQuery } from '@tanstack/react-query'
import { Ban, CheckCheck, PackageCheck, Ship, Truck } from 'lucide-react'
import { useMemo, useState } from 'react'
import type { Row } from '#core/data/client.ts'
import { supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { callDatabase } from '#core/data/functions.ts'
import { refreshTables, tableQuery } from '#core/data/queries.ts'
import type { Command } from '#core/ui/commands.ts'
import { type Column, DataTable } from '#core/ui/DataTable.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { useMay } from '../../access/CapabilityGate.tsx'
import { useCompanyContext } from '../../frame/FinanceAppState.tsx'
import { useFinanceFormats } from '../../frame/formats.ts'
import { useFinanceColumns } from '../../kit/useFinanceColumns.tsx'
import { InventoryListHeader, InventoryLoadError } from '../kit/InventoryList.tsx'
import { changeFulfilment } from '../packages/packages.ts'
import { DropShipmentDialog } from './DropShipmentDialog.tsx'

type DropShipment = Row<'ledgra_drop_shipments'> & {
  vendor: { name: string } | null
  order: { order_number: string } | null
  purchase: { po_number: string; total: number; currency: string } | null
}

const dropShipmentsOf = (companyId: string | null) =>
  tableQuery<DropShipment[]>({
    key: ['fiscora', 'drop-shipments', companyId],
    tables: ['ledgra_drop_shipments', 'ledgra_purchase_orders'],
    enabled: companyId !== null,
    read: async (signal) =>
      dataOf(
        await supabase
          .from('ledgra_drop_shipments')
          .select(
            '*, vendor:ledgra_contacts (name), order:ledgra_sales_orders (order_number), purchase:ledgra_purchase_orders (po_number, total, currency)',
          )
          .eq('company_id', companyId!)
          .order('created_at', { ascending: false })
          .limit(500)
          .abortSignal(signal),
      ) as unknown as DropShipment[],
  })

const tones = {
  requested: 'warning',
  confirmed: 'primary',
  shipped: 'primary',
  delivered: 'success',
  cancelled: 'neutral',
} as const

const advance = async (id: string, status: keyof typeof tones) => {
  await changeFulfilment(
    () => callDatabase('ledgra_advance_drop_shipment', { p_id: id, p_status: status }),
    'Drop-shipment updated',
  )
  void refreshTables(['ledgra_drop_shipments'])
}

export default function DropShipments() {
  const { companyId } = useCompanyContext()
  const { money } = useFinanceFormats()
  const column = useFinanceColumns()
  const canEdit = useMay('sales.edit')
  const canOrder = useMay('purchases.edit') && canEdit
  const query = useQuery(dropShipmentsOf(companyId))
  const [isAdding, setIsAdding] = useState(false)
  const columns = useMemo<Column<DropShipment>[]>(
    () => [
      column.text('vendor', 'Vendor', undefined, (row) => row.vendor?.name),
      column.day('date', 'Requested', 120, (row) => row.created_at.slice(0, 10), { spare: 1 }),
      column.text('order', 'Sales order', 130, (row) => row.order?.order_number),
      column.text('purchase', 'Purchase order', 140, (row) => row.purchase?.po_number),
      {
        id: 'cost',
        spare: 2,
        header: 'Cost',
        width: 120,
        align: 'right',
        sort: (row) => row.purchase?.total,
        cell: ({ purchase }) => (purchase ? money(purchase.total, purchase.currency) : '—'),
      },
      column.status(tones),
    ],
    [column, money],
  )
  const commandsOf = ({ id, status }: DropShipment): Command[] => {
    const isOpen = status === 'requested' || status === 'confirmed'
    const step = (
      to: keyof typeof tones,
      label: string,
      icon: typeof Truck,
      available: boolean,
    ) => ({
      id: `dropship.${to}.${id}`,
      label,
      icon,
      available,
      run: () => advance(id, to),
    })
    return [
      step('confirmed', 'Vendor confirmed', CheckCheck, status === 'requested'),
      step('shipped', 'Mark as shipped', Truck, isOpen),
      step('delivered', 'Mark as delivered', PackageCheck, status === 'shipped'),
      step('cancelled', 'Cancel', Ban, isOpen),
    ]
  }
  return (
    <>
      <InventoryListHeader
        title="Drop-shipments"
        subtitle="What vendors send straight to your customers."
        newLabel="New drop-shipment"
        onNew={canOrder ? () => setIsAdding(true) : undefined}
      />
      {query.error && !query.data ? (
        <InventoryLoadError message="Couldn't load drop-shipments." onRetry={query.refetch} />
      ) : (
        <DataTable
          label="Drop-shipments"
          fill
          columns={columns}
          rows={query.data}
          rowId={({ id }) => id}
          rowCommands={canEdit ? commandsOf : undefined}
          empty={
            <EmptyState
              icon={Ship}
              title="No drop-shipments yet"
              description="Order lines of a sales order from a vendor, who sends them to the customer."
            />
          }
        />
      )}
      {isAdding && <DropShipmentDialog onClose={() => setIsAdding(false)} />}
    </>
  )
}
