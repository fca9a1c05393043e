import { Copy, FilePlus2, ReceiptText } from 'lucide-react'
import { useMemo } from 'react'
import { cn } from '#core/ui/cn.ts'
import type { Command } from '#core/ui/commands.ts'
import type { Column } from '#core/ui/DataTable.tsx'
import { shownInvoiceStatus } from '#lib/trade/invoiceStatus.ts'
import { useMay } from '../../access/CapabilityGate.tsx'
import { useCompanyContext } from '../../frame/FinanceAppState.tsx'
import { useFinanceFormats } from '../../frame/formats.ts'
import { DocumentList } from '../../trade/DocumentList.tsx'
import { DocumentStatus } from '../../trade/DocumentStatus.tsx'
import type { Listed } from '../../trade/documents.ts'
import { OwedFigures } from '../../trade/OwedFigures.tsx'
import { duplicateBill } from './bills.ts'

type Bill = Listed<'bill'>

const filters = [
  { value: 'draft', label: 'Drafts' },
  { value: 'unpaid', label: 'Unpaid' },
  { value: 'overdue', label: 'Overdue' },
  { value: 'paid', label: 'Paid' },
]

export function BillList({ onOpen }: { onOpen: (id: string) => void }) {
  const { companyId } = useCompanyContext()
  const formats = useFinanceFormats()
  const canEdit = useMay('purchases.edit')
  const add: Command = {
    id: 'bill.add',
    label: 'New bill',
    icon: FilePlus2,
    shortcut: 'n',
    run: () => onOpen('new'),
  }
  const columns = useMemo<Column<Bill>[]>(() => {
    const today = new Date().toISOString().slice(0, 10)
    return [
      {
        id: 'bill_number',
        header: 'Number',
        width: 130,
        sort: (bill) => bill.bill_number,
        cell: (bill) => bill.bill_number,
      },
      {
        id: 'contact_name',
        minWidth: 160,
        header: 'Vendor',
        sort: (bill) => bill.contact_name,
        cell: (bill) => bill.contact_name ?? '—',
      },
      {
        id: 'issue_date',
        spare: 1,
        header: 'Issued',
        width: 120,
        sort: (bill) => bill.issue_date,
        cell: (bill) => formats.day(bill.issue_date),
      },
      {
        id: 'due_date',
        spare: 2,
        header: 'Due',
        width: 120,
        sort: (bill) => bill.due_date,
        cell: (bill) => formats.day(bill.due_date),
      },
      {
        id: 'status',
        header: 'Status',
        width: 150,
        sort: (bill) => shownInvoiceStatus(bill, today),
        cell: (bill) => <DocumentStatus status={shownInvoiceStatus(bill, today)} />,
      },
      {
        id: 'total',
        spare: 3,
        header: 'Total',
        width: 130,
        align: 'right',
        sort: (bill) => bill.total,
        cell: (bill) => formats.money(bill.total, bill.currency),
      },
      {
        id: 'amount_paid',
        header: 'Paid',
        width: 120,
        align: 'right',
        hidden: true,
        sort: (bill) => bill.amount_paid,
        cell: ({ amount_paid, currency }) =>
          amount_paid ? (
            <span className="text-success">{formats.money(amount_paid, currency)}</span>
          ) : (
            '—'
          ),
      },
      {
        id: 'amount_due',
        header: 'Balance due',
        width: 130,
        align: 'right',
        sort: (bill) => bill.amount_due,
        cell: ({ amount_due, currency }) => (
          <span className={cn(amount_due ? 'font-medium' : 'text-muted-foreground')}>
            {formats.money(amount_due ?? 0, currency)}
          </span>
        ),
      },
    ]
  }, [formats])

  return (
    <DocumentList
      kind="bill"
      label="Bills"
      icon={ReceiptText}
      filters={filters}
      columns={columns}
      add={canEdit ? add : undefined}
      onOpen={({ id }) => onOpen(id)}
      rowCommands={({ id }) => [
        {
          id: `bill.duplicate.${id}`,
          label: 'Duplicate',
          icon: Copy,
          available: canEdit,
          run: async () => onOpen((await duplicateBill(companyId!, id)).id),
        },
      ]}
      description="What your vendors bill you, and what you still owe them."
    >
      <OwedFigures kind="bill" />
    </DocumentList>
  )
}
