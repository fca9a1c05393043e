import { Ban, HandCoins, PackageCheck, Undo2 } from 'lucide-react'
import { useMemo, useState } from 'react'
import type { Command } from '#core/ui/commands.ts'
import { type Column, DataTable } from '#core/ui/DataTable.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { useMay } from '../../access/CapabilityGate.tsx'
import { useTakeBack } from '../../kit/useConfirmOn.tsx'
import { useFinanceColumns } from '../../kit/useFinanceColumns.tsx'
import { InventoryListHeader, InventoryLoadError } from '../kit/InventoryList.tsx'
import { RefundReturnDialog } from './RefundReturnDialog.tsx'
import { refundMethods, SalesReturnForm } from './SalesReturnForm.tsx'
import {
  advanceSalesReturn,
  refundEntryOf,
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
  const column = useFinanceColumns()
  const askToTakeBack = useTakeBack()
  const canEdit = useMay('sales.edit')
  const canPost = useMay('sales.post')
  const query = useSalesReturns()
  const [isAdding, setIsAdding] = useState(false)
  const [refunded, setRefunded] = useState<SalesReturn>()
  const columns = useMemo<Column<SalesReturn>[]>(
    () => [
      column.text('number', 'Number', 120, (row) => row.rma_number),
      column.day('date', 'Date', 120, (row) => row.return_date, { spare: 3 }),
      column.text('customer', 'Customer', undefined, (row) => row.contact?.name, {
        minWidth: 160,
        blank: 'Walk-in Customer',
      }),
      column.text('invoice', 'Invoice', 120, (row) => row.invoice?.invoice_number, { spare: 4 }),
      column.text('reason', 'Reason', undefined, (row) => row.reason, { spare: 1 }),
      {
        id: 'method',
        spare: 2,
        header: 'Refund',
        width: 120,
        cell: ({ refund_method }) =>
          refundMethods[refund_method as keyof typeof refundMethods] ?? refund_method,
      },
      column.money('amount', 'Amount', 120, (row) => row.refund_amount),
      column.status(tones, 110),
    ],
    [column],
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
        const agreed = await askToTakeBack(
          {
            title: 'Take this refund back?',
            description: 'What it booked is reversed, and the return waits for its refund again.',
            confirmLabel: 'Take refund back',
          },
          await refundEntryOf(row),
        )
        if (agreed) await takeBackRefund(row, agreed)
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
