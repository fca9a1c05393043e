import { useQuery } from '@tanstack/react-query'
import { RefreshCw, Truck } from 'lucide-react'
import { useMemo, useState } from 'react'
import type { Row } from '#core/data/client.ts'
import { supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { callDatabase } from '#core/data/functions.ts'
import { tableQuery } from '#core/data/queries.ts'
import { StatusBadge, type Tone } from '#core/ui/Badge.tsx'
import { CommandButton } from '#core/ui/CommandControls.tsx'
import { type Column, DataTable } from '#core/ui/DataTable.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { Input } from '#core/ui/Input.tsx'
import { writeFigure, writeShortMoment } from '#core/ui/notation.ts'
import { QueryView } from '#core/ui/QueryView.tsx'
import { Select } from '#core/ui/Select.tsx'
import { capitalize } from '#lib/text.ts'
import { useMay } from '../../access/CapabilityGate.tsx'
import { InventoryListHeader, InventoryLoadError } from '../kit/InventoryList.tsx'
import { changeFulfilment, type Package, usePackages } from './packages.ts'
import { refreshTracking } from './refreshTracking.ts'

type Shipment = Row<'ledgra_shipments'> & { parcel: Package }

/** Where a shipment can go from where it is; the database refuses anything else. */
const nextStatuses: Record<string, readonly string[]> = {
  label_purchased: ['in_transit', 'out_for_delivery', 'delivered', 'exception', 'cancelled'],
  in_transit: ['in_transit', 'out_for_delivery', 'delivered', 'exception', 'returned'],
  out_for_delivery: ['in_transit', 'delivered', 'exception', 'returned'],
  exception: ['in_transit', 'out_for_delivery', 'delivered', 'exception', 'returned'],
  delivered: ['returned'],
}
const tones: Record<string, Tone> = {
  in_transit: 'primary',
  out_for_delivery: 'primary',
  delivered: 'success',
  exception: 'destructive',
  returned: 'warning',
}
const nameOf = (status: string) => capitalize((status || 'pending').replaceAll('_', ' '))
const momentOf = (iso: string | null) => (iso ? writeShortMoment(iso) : '—')

const eventsOf = (shipmentId: string) =>
  tableQuery<Row<'ledgra_shipment_events'>[]>({
    key: ['fiscora', 'shipment-events', shipmentId],
    tables: ['ledgra_shipment_events'],
    read: async (signal) =>
      dataOf(
        await supabase
          .from('ledgra_shipment_events')
          .select()
          .eq('shipment_id', shipmentId)
          .order('occurred_at', { ascending: false })
          .order('id')
          .abortSignal(signal),
      ) ?? [],
  })

function ShipmentDialog({ shipment, onClose }: { shipment: Shipment; onClose: () => void }) {
  const canEdit = useMay('sales.edit')
  const query = useQuery(eventsOf(shipment.id))
  const options = canEdit ? (nextStatuses[shipment.status] ?? []) : []
  const [status, setStatus] = useState<string | null>(options[0] ?? null)
  const [message, setMessage] = useState('')
  const [location, setLocation] = useState('')
  const add = async () => {
    await changeFulfilment(
      () =>
        callDatabase('ledgra_add_tracking_event', {
          p_shipment_id: shipment.id,
          p_event: { status, message, location },
        }),
      'Tracking event added',
    )
  }
  return (
    <FormDialog
      title={[shipment.carrier?.toUpperCase(), shipment.tracking_number]
        .filter(Boolean)
        .join(' · ')}
      description={
        <>
          Package {shipment.parcel.package_number}
          {shipment.tracking_url && (
            <>
              {' · '}
              <a
                href={shipment.tracking_url.trim()}
                target="_blank"
                rel="noreferrer"
                className="text-primary hover:underline"
              >
                Follow it at the carrier
              </a>
            </>
          )}
        </>
      }
      aside={
        canEdit &&
        shipment.tracking_number && (
          <CommandButton
            command={{
              id: `shipment.refresh.${shipment.id}`,
              label: 'Refresh tracking',
              icon: RefreshCw,
              run: () => refreshTracking(shipment.id),
            }}
          />
        )
      }
      submitLabel="Add event"
      canSubmit={options.length > 0}
      onSubmit={add}
      onClose={onClose}
    >
      {options.length > 0 && (
        <>
          <Field label="Status">
            <Select
              options={options.map((value) => ({ value, label: nameOf(value) }))}
              value={status}
              onValueChange={setStatus}
            />
          </Field>
          <Field label="Location" optional>
            <Input value={location} onValueChange={setLocation} />
          </Field>
          <Field label="Message" optional className="col-span-full">
            <Input value={message} onValueChange={setMessage} />
          </Field>
        </>
      )}
      <div className="col-span-full">
        <QueryView query={query} failure="The tracking events could not be loaded.">
          {(events) => (
            <ol aria-label="Tracking events" className="divide-y rounded-lg border">
              {events.map((event) => (
                <li key={event.id} className="flex gap-4 px-3 py-2">
                  <span className="w-28 shrink-0 text-muted-foreground tabular-nums">
                    {momentOf(event.occurred_at)}
                  </span>
                  <span className="w-32 shrink-0">{nameOf(event.status)}</span>
                  <span className="min-w-0 text-muted-foreground">
                    {[event.message, event.location].filter(Boolean).join(' · ')}
                  </span>
                </li>
              ))}
            </ol>
          )}
        </QueryView>
      </div>
    </FormDialog>
  )
}

export default function ShipmentsPage() {
  const query = usePackages()
  const [openedId, setOpenedId] = useState<string>()
  const rows = useMemo(
    () =>
      query.data?.flatMap((parcel) =>
        parcel.shipments.map((shipment) => ({ ...shipment, parcel })),
      ),
    [query.data],
  )
  const opened = rows?.find(({ id }) => id === openedId)
  const columns = useMemo<Column<Shipment>[]>(
    () => [
      {
        id: 'carrier',
        header: 'Carrier',
        sort: (row) => row.carrier,
        cell: (row) => row.carrier?.toUpperCase(),
      },
      { id: 'service', spare: 1, header: 'Service', cell: (row) => row.service_level || '—' },
      {
        id: 'tracking',
        minWidth: 160,
        header: 'Tracking',
        cell: (row) => row.tracking_number || '—',
      },
      {
        id: 'package',
        spare: 3,
        header: 'Package',
        width: 120,
        cell: (row) => row.parcel.package_number,
      },
      {
        id: 'cost',
        spare: 2,
        header: 'Cost',
        width: 120,
        align: 'right',
        sort: (row) => row.cost,
        cell: (row) => (row.cost ? `${writeFigure(row.cost, 2)} ${row.currency ?? ''}` : '—'),
      },
      {
        id: 'updated',
        spare: 4,
        header: 'Last update',
        width: 130,
        sort: (row) => row.last_status_at,
        cell: (row) => momentOf(row.last_status_at),
      },
      {
        id: 'status',
        header: 'Status',
        width: 150,
        sort: (row) => row.status,
        cell: (row) => <StatusBadge tone={tones[row.status]}>{nameOf(row.status)}</StatusBadge>,
      },
    ],
    [],
  )
  return (
    <>
      <InventoryListHeader
        title="Shipments"
        subtitle="Track outbound shipments and what happens to them on their way."
      />
      {query.error && !query.data ? (
        <InventoryLoadError message="Couldn't load shipments." onRetry={query.refetch} />
      ) : (
        <DataTable
          label="Shipments"
          fill
          columns={columns}
          rows={rows}
          rowId={({ id }) => id}
          onOpen={({ id }) => setOpenedId(id)}
          empty={
            <EmptyState
              icon={Truck}
              title="No shipments yet"
              description="Once a package is marked shipped (with carrier + tracking), shipments and tracking events will appear here."
            />
          }
        />
      )}
      {opened && (
        <ShipmentDialog
          key={opened.status}
          shipment={opened}
          onClose={() => setOpenedId(undefined)}
        />
      )}
    </>
  )
}
