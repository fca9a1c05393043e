import { useQuery } from '@tanstack/react-query'
import { Ban, CalendarClock, PackageCheck, Sparkles } from 'lucide-react'
import { useMemo, useState } from 'react'
import { supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { callDatabase } from '#core/data/functions.ts'
import { tableQuery } from '#core/data/queries.ts'
import { StatusBadge } from '#core/ui/Badge.tsx'
import { CommandButton } from '#core/ui/CommandControls.tsx'
import type { Command } from '#core/ui/commands.ts'
import { type Column, DataTable } from '#core/ui/DataTable.tsx'
import { DatePicker } from '#core/ui/DatePicker.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { Textarea } from '#core/ui/Input.tsx'
import { plural } from '#lib/text.ts'
import { useMay } from '../../access/CapabilityGate.tsx'
import { useCompanyContext } from '../../frame/FinanceAppState.tsx'
import { financeToast } from '../../kit/financeToast.ts'
import { useFinanceColumns } from '../../kit/useFinanceColumns.tsx'
import { changeDocuments } from '../../trade/documents.ts'
import { InventoryListHeader, InventoryLoadError } from '../kit/InventoryList.tsx'

interface Backorder {
  id: string
  description: string | null
  backorder_quantity: number
  backorder_status: string
  promise_date: string | null
  backorder_notes: string | null
  item: { name: string; quantity_on_hand: number; track_inventory: boolean } | null
  order: { order_number: string; contact: { name: string } | null }
}

const backordersOf = (companyId: string | null) =>
  tableQuery<Backorder[]>({
    key: ['fiscora', 'back-orders', companyId],
    tables: ['ledgra_sales_order_lines', 'ledgra_sales_orders', 'ledgra_items'],
    enabled: companyId !== null,
    read: async (signal) =>
      dataOf(
        await supabase
          .from('ledgra_sales_order_lines')
          .select(
            'id, description, backorder_quantity, backorder_status, promise_date, backorder_notes, item:ledgra_items (name, quantity_on_hand, track_inventory), order:ledgra_sales_orders!inner (order_number, contact:ledgra_contacts (name))',
          )
          .eq('company_id', companyId!)
          .gt('backorder_quantity', 0)
          .order('promise_date', { nullsFirst: false })
          .order('id')
          .limit(500)
          .abortSignal(signal),
      ) as unknown as Backorder[],
  })

const statuses = {
  open: { label: 'Open', tone: 'warning' },
  released: { label: 'Released', tone: 'success' },
  cancelled: { label: 'Cancelled', tone: 'neutral' },
} as const

function BackorderStatusBadge({ status }: { status: string }) {
  const { label, tone } = statuses[status as keyof typeof statuses] ?? statuses.open
  return <StatusBadge tone={tone}>{label}</StatusBadge>
}

function BackorderPromiseForm({ line, onClose }: { line: Backorder; onClose: () => void }) {
  const [day, setDay] = useState(line.promise_date?.slice(0, 10) ?? null)
  const [notes, setNotes] = useState(line.backorder_notes ?? '')
  const save = async () => {
    await changeDocuments(async () =>
      dataOf(
        await supabase
          .from('ledgra_sales_order_lines')
          .update({ promise_date: day || null, backorder_notes: notes.trim() || null })
          .eq('id', line.id)
          .select('id')
          .single(),
      ),
    )
  }
  return (
    <FormDialog title="Promise" submitLabel="Save" size="sm" onSubmit={save} onClose={onClose}>
      <Field label="Promise date">
        <DatePicker value={day} onValueChange={setDay} />
      </Field>
      <Field label="Notes">
        <Textarea
          value={notes}
          placeholder="Supplier ETA, customer commitment, etc."
          onChange={({ target }) => setNotes(target.value)}
        />
      </Field>
    </FormDialog>
  )
}

const move = (id: string, status: 'released' | 'cancelled', success: string) =>
  changeDocuments(
    () => callDatabase('ledgra_move_backorder', { p_line_id: id, p_status: status }),
    success,
  )

export default function Backorders() {
  const { companyId } = useCompanyContext()
  const column = useFinanceColumns()
  const canEdit = useMay('sales.edit')
  const query = useQuery(backordersOf(companyId))
  const [promised, setPromised] = useState<Backorder>()
  const columns = useMemo<Column<Backorder>[]>(
    () => [
      column.text('item', 'Item', undefined, (row) => row.item?.name ?? row.description),
      column.text('order', 'Order', 120, (row) => row.order.order_number),
      column.text('customer', 'Customer', undefined, (row) => row.order.contact?.name, {
        spare: 3,
      }),
      column.figure('quantity', 'Back-ordered', 120, (row) => row.backorder_quantity),
      column.figure(
        'held',
        'On hand',
        100,
        ({ item }) => (item?.track_inventory ? item.quantity_on_hand : null),
        { spare: 1 },
      ),
      column.day('promise', 'Promised', 120, (row) => row.promise_date),
      {
        id: 'status',
        spare: 2,
        header: 'Status',
        width: 110,
        sort: (row) => row.backorder_status,
        cell: (row) => <BackorderStatusBadge status={row.backorder_status} />,
      },
    ],
    [column],
  )
  const commandsOf = (line: Backorder): Command[] => [
    {
      id: `backorder.promise.${line.id}`,
      label: 'Promise a date',
      icon: CalendarClock,
      run: () => setPromised(line),
    },
    {
      id: `backorder.release.${line.id}`,
      label: 'Release',
      icon: PackageCheck,
      available: line.backorder_status === 'open',
      run: () => move(line.id, 'released', 'Back-order released — ready to pack'),
    },
    {
      id: `backorder.cancel.${line.id}`,
      label: 'Cancel back-order',
      icon: Ban,
      destructive: true,
      run: () => move(line.id, 'cancelled', 'Back-order cancelled'),
    },
  ]
  const release: Command = {
    id: 'backorder.releaseAll',
    label: 'Release what stock covers',
    icon: Sparkles,
    available: Boolean(query.data?.length),
    run: async () => {
      const count = await changeDocuments(() =>
        callDatabase('ledgra_release_backorders', { p_company_id: companyId! }),
      )
      if (count) financeToast.success(`Released ${plural(count, 'back-order line')}`)
      else financeToast.info('No back-orders have enough stock to release yet')
    },
  }
  return (
    <>
      <InventoryListHeader
        title="Back-orders"
        subtitle="What customers still wait for, the earliest promise first."
      >
        {canEdit && <CommandButton command={release} size="sm" />}
      </InventoryListHeader>
      {query.error && !query.data ? (
        <InventoryLoadError message="Couldn't load back-orders." onRetry={query.refetch} />
      ) : (
        <DataTable
          label="Back-orders"
          fill
          columns={columns}
          rows={query.data}
          rowId={({ id }) => id}
          rowCommands={canEdit ? commandsOf : undefined}
          empty={
            <EmptyState
              icon={PackageCheck}
              title="No back-orders"
              description="When only a part of an order's line is packed, the rest waits here."
            />
          }
        />
      )}
      {promised && <BackorderPromiseForm line={promised} onClose={() => setPromised(undefined)} />}
    </>
  )
}
