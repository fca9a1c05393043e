import { Ban, PackageCheck, Package as PackageIcon, Truck } from 'lucide-react'
import { useMemo, useState } from 'react'
import type { Command } from '#core/ui/commands.ts'
import { type Column, DataTable } from '#core/ui/DataTable.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { useMay } from '../../access/CapabilityGate.tsx'
import { useFinanceColumns } from '../../kit/useFinanceColumns.tsx'
import { InventoryListHeader, InventoryLoadError } from '../kit/InventoryList.tsx'
import { PackDialog } from './PackDialog.tsx'
import { advancePackage, type Package, usePackages } from './packages.ts'
import { ShipDialog } from './ShipDialog.tsx'

const tones = {
  packed: 'warning',
  shipped: 'primary',
  delivered: 'success',
  cancelled: 'neutral',
} as const

export default function PackagesPage() {
  const column = useFinanceColumns()
  const canEdit = useMay('sales.edit')
  const canPost = useMay('sales.post')
  const query = usePackages()
  const [isPacking, setIsPacking] = useState(false)
  const [shipped, setShipped] = useState<Package>()
  const columns = useMemo<Column<Package>[]>(
    () => [
      column.text('number', 'Number', 120, (row) => row.package_number),
      column.day('date', 'Packed', 120, (row) => row.package_date, { spare: 2 }),
      column.text('order', 'Order', 120, (row) => row.order?.order_number),
      column.text('customer', 'Customer', undefined, (row) => row.contact?.name, {
        minWidth: 160,
        blank: 'Walk-in Customer',
      }),
      column.figure('pieces', 'Pieces', 90, (row) => row.items_count, { spare: 1 }),
      {
        id: 'carrier',
        spare: 3,
        header: 'Tracking',
        width: 200,
        cell: ({ shipments: [shipment] }) => {
          if (!shipment) return '—'
          const text = [shipment.carrier, shipment.tracking_number].filter(Boolean).join(' · ')
          return shipment.tracking_url && /^https?:\/\//i.test(shipment.tracking_url) ? (
            <a
              href={shipment.tracking_url}
              target="_blank"
              rel="noreferrer"
              className="text-primary hover:underline"
            >
              {text}
            </a>
          ) : (
            text
          )
        },
      },
      column.status(tones),
    ],
    [column],
  )
  const commandsOf = (parcel: Package): Command[] => [
    {
      id: `package.ship.${parcel.id}`,
      label: 'Ship',
      icon: Truck,
      available: canPost && parcel.status === 'packed',
      run: () => setShipped(parcel),
    },
    {
      id: `package.deliver.${parcel.id}`,
      label: 'Mark as delivered',
      icon: PackageCheck,
      available: canEdit && parcel.status === 'shipped',
      run: () => advancePackage(parcel.id, 'delivered'),
    },
    {
      id: `package.cancel.${parcel.id}`,
      label: 'Unpack',
      icon: Ban,
      available: canEdit && parcel.status === 'packed',
      run: () => advancePackage(parcel.id, 'cancelled'),
    },
  ]
  return (
    <>
      <InventoryListHeader
        title="Packages"
        subtitle="Pack what was ordered, and send it off with its tracking."
        newLabel="New package"
        onNew={canEdit ? () => setIsPacking(true) : undefined}
      />
      {query.error && !query.data ? (
        <InventoryLoadError message="Couldn't load packages." onRetry={query.refetch} />
      ) : (
        <DataTable
          label="Packages"
          fill
          columns={columns}
          rows={query.data}
          rowId={({ id }) => id}
          rowCommands={canEdit ? commandsOf : undefined}
          empty={
            <EmptyState
              icon={PackageIcon}
              title="No packages yet"
              description="Pack the lines of a sales order, all at once or in parts."
            />
          }
        />
      )}
      {isPacking && <PackDialog onClose={() => setIsPacking(false)} />}
      {shipped && <ShipDialog parcel={shipped} onClose={() => setShipped(undefined)} />}
    </>
  )
}
