import { Ban, HandCoins, PackageCheck, Undo2 } from 'lucide-react'
import { useMemo, useState } from 'react'
import { StatusBadge } from '#core/ui/Badge.tsx'
import type { Command } from '#core/ui/commands.ts'
import { type Column, DataTable } from '#core/ui/DataTable.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { capitalize } from '#lib/text.ts'
import { useMay } from '../../access/CapabilityGate.tsx'
import { useFinanceFormats } from '../../frame/formats.ts'
import { useConfirm } from '../../kit/useConfirm.ts'
import { InventoryListHeader, InventoryLoadError } from '../kit/InventoryList.tsx'
import { RefundReturnDialog } from './RefundReturnDialog.tsx'
import { refundMethods, SalesReturnForm } from './SalesReturnForm.tsx'
import {
  advanceSalesReturn,
  type SalesReturn,
  takeBackRefund,
  useSalesReturns,
} from './salesReturns.ts'

const tones = {
  draft: 'warning',
  received: 'primary',
  refunded: 'success',
  cancelled: 'neutral',
} as const

export default function SalesReturnsPage() {
  const { day, money } = useFinanceFormats()
  const confirm = useConfirm()
  const canEdit = useMay('sales.edit')
  const canPost = useMay('sales.post')
  const query = useSalesReturns()
  const [isAdding, setIsAdding] = useState(false)
  const [refunded, setRefunded] = useState<SalesReturn>()
  const columns = useMemo<Column<SalesReturn>[]>(
    () => [
      {
        id: 'number',
        header: 'Number',
        width: 120,
        sort: (row) => row.rma_number,
        cell: (row) => row.rma_number,
      },
      {
        id: 'date',
        spare: 3,
        header: 'Date',
        width: 120,
        sort: (row) => row.return_date,
        cell: (row) => day(row.return_date),
      },
      {
        id: 'customer',
        minWidth: 160,
        header: 'Customer',
        sort: (row) => row.contact?.name,
        cell: (row) => row.contact?.name ?? 'Walk-in Customer',
      },
      {
        id: 'invoice',
        spare: 4,
        header: 'Invoice',
        width: 120,
        cell: (row) => row.invoice?.invoice_number ?? '—',
      },
      { id: 'reason', spare: 1, header: 'Reason', cell: (row) => row.reason || '—' },
      {
        id: 'method',
        spare: 2,
        header: 'Refund',
        width: 120,
        cell: ({ refund_method }) =>
          refundMethods[refund_method as keyof typeof refundMethods] ?? refund_method,
      },
      {
        id: 'amount',
        header: 'Amount',
        width: 120,
        align: 'right',
        sort: (row) => row.refund_amount,
        cell: (row) => money(row.refund_amount, row.currency),
      },
      {
        id: 'status',
        header: 'Status',
        width: 110,
        sort: (row) => row.status,
        cell: ({ status }) => (
          <StatusBadge tone={tones[status as keyof typeof tones]}>{capitalize(status)}</StatusBadge>
        ),
      },
    ],
    [day, money],
  )
  const commandsOf = (row: SalesReturn): Command[] => [
    {
      id: `return.receive.${row.id}`,
      label: 'Goods arrived',
      icon: PackageCheck,
      available: canPost && row.status === 'draft',
      run: () => advanceSalesReturn(row, 'received'),
    },
    {
      id: `return.refund.${row.id}`,
      label: 'Refund',
      icon: HandCoins,
      available: canPost && row.status === 'received',
      run: async () => {
        if (row.refund_method === 'credit_note') await advanceSalesReturn(row, 'refunded')
        else setRefunded(row)
      },
    },
    {
      id: `return.take-back.${row.id}`,
      label: 'Take refund back',
      icon: Undo2,
      available: canPost && row.status === 'refunded',
      run: async () => {
        const agreed = await confirm({
          title: 'Take this refund back?',
          description: 'What it booked is reversed, and the return waits for its refund again.',
          confirmLabel: 'Take refund back',
        })
        if (agreed) await takeBackRefund(row)
      },
    },
    {
      id: `return.cancel.${row.id}`,
      label: 'Cancel return',
      icon: Ban,
      available: canEdit && row.status === 'draft',
      run: () => advanceSalesReturn(row, 'cancelled'),
    },
  ]
  return (
    <>
      <InventoryListHeader
        title="Returns"
        subtitle="What customers send back: into stock again, and refunded."
        newLabel="New return"
        onNew={canEdit ? () => setIsAdding(true) : undefined}
      />
      {query.error && !query.data ? (
        <InventoryLoadError message="Couldn't load returns." onRetry={query.refetch} />
      ) : (
        <DataTable
          label="Returns"
          fill
          columns={columns}
          rows={query.data}
          rowId={({ id }) => id}
          rowCommands={canEdit ? commandsOf : undefined}
          empty={
            <EmptyState
              icon={Undo2}
              title="No returns yet"
              description="Record what comes back from an invoice, line by line."
            />
          }
        />
      )}
      {refunded && <RefundReturnDialog goods={refunded} onClose={() => setRefunded(undefined)} />}
      {isAdding && <SalesReturnForm onClose={() => setIsAdding(false)} />}
    </>
  )
}
