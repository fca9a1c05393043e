import { useQuery } from '@tanstack/react-query'
import { FileOutput } from 'lucide-react'
import { useMemo, useState } from 'react'
import { useFrame } from '#core/frame/useFrame.ts'
import { type Column, DataTable } from '#core/ui/DataTable.tsx'
import { Toolbar } from '#core/ui/Page.tsx'
import { SearchField } from '#core/ui/SearchField.tsx'
import { SegmentedControl } from '#core/ui/SegmentedControl.tsx'
import { matchesSearch } from '#lib/text.ts'
import { useCompanyContext } from '../../frame/FinanceAppState.tsx'
import { useFinanceFormats } from '../../frame/formats.ts'
import { NoRows } from '../../kit/NoRows.tsx'
import { DocumentStatus } from '../../trade/DocumentStatus.tsx'
import { usePaper } from '../../trade/papers/usePaper.tsx'
import { type DeliveryNote, deliveryNotesOf } from './deliveryNotes.ts'
import { useDeliveryNoteCommands } from './useDeliveryNoteCommands.ts'

const filters = [
  { value: 'all', label: 'All' },
  { value: 'draft', label: 'Drafts' },
  { value: 'packed', label: 'Packed' },
  { value: 'shipped', label: 'Shipped' },
  { value: 'delivered', label: 'Delivered' },
]

export function DeliveryNoteList() {
  const { companyId } = useCompanyContext()
  const { day } = useFinanceFormats()
  const { open } = useFrame()
  const commandsOf = useDeliveryNoteCommands()
  const { paperCommand, paperDialog } = usePaper('delivery_note')
  const query = useQuery(deliveryNotesOf(companyId))
  const [search, setSearch] = useState('')
  const [status, setStatus] = useState('all')
  const shown = query.data?.filter(
    (note) =>
      (status === 'all' || note.status === status) &&
      matchesSearch(search, [note.note_number, note.contact?.name, note.order?.order_number]),
  )
  const columns = useMemo<Column<DeliveryNote>[]>(
    () => [
      {
        id: 'number',
        header: 'Number',
        width: 120,
        sort: (note) => note.note_number,
        cell: (note) => note.note_number,
      },
      {
        id: 'customer',
        minWidth: 160,
        header: 'Customer',
        sort: (note) => note.contact?.name,
        cell: (note) => note.contact?.name,
      },
      {
        id: 'order',
        header: 'Order',
        width: 120,
        sort: (note) => note.order?.order_number,
        cell: (note) => note.order?.order_number,
      },
      {
        id: 'shipped',
        spare: 2,
        header: 'Shipped',
        width: 120,
        sort: (note) => note.ship_date,
        cell: (note) => note.ship_date && day(note.ship_date),
      },
      {
        id: 'status',
        header: 'Status',
        width: 120,
        sort: (note) => note.status,
        cell: (note) => <DocumentStatus status={note.status} />,
      },
      {
        id: 'invoice',
        spare: 1,
        header: 'Invoice',
        width: 120,
        sort: (note) => note.invoice?.invoice_number,
        cell: (note) => note.invoice?.invoice_number,
      },
    ],
    [day],
  )
  return (
    <>
      <Toolbar>
        <SearchField label="Search delivery notes" value={search} onValueChange={setSearch} />
        <SegmentedControl
          label="Status"
          value={status}
          options={filters}
          onValueChange={setStatus}
        />
      </Toolbar>
      <DataTable
        label="Delivery notes"
        columns={columns}
        rows={shown}
        query={query}
        rowId={({ id }) => id}
        fill
        onOpen={({ id }) => open(`delivery-notes/${id}`)}
        rowCommands={(note) => [
          paperCommand(note.id, note.note_number),
          ...commandsOf(note).toReversed(),
        ]}
        empty={
          <NoRows
            icon={FileOutput}
            name="delivery notes"
            isFiltered={Boolean(query.data?.length)}
            description="Make one from a confirmed sales order. Shipping it takes the goods out of stock."
            actionLabel="Open sales orders"
            onAction={() => open('sales-orders')}
          />
        }
      />
      {paperDialog}
    </>
  )
}
