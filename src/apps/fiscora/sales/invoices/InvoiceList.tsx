import { Copy, FilePlus2, FileText } from 'lucide-react'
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
import { duplicateInvoice } from './invoices.ts'

type Invoice = Listed<'invoice'>

const filters = [
  { value: 'draft', label: 'Drafts' },
  { value: 'unpaid', label: 'Unpaid' },
  { value: 'overdue', label: 'Overdue' },
  { value: 'paid', label: 'Paid' },
]

export function InvoiceList({ onOpen }: { onOpen: (id: string) => void }) {
  const { companyId } = useCompanyContext()
  const formats = useFinanceFormats()
  const canEdit = useMay('sales.edit')

  const add: Command = {
    id: 'invoice.add',
    label: 'New invoice',
    icon: FilePlus2,
    shortcut: 'n',
    run: () => onOpen('new'),
  }
  const columns = useMemo<Column<Invoice>[]>(() => {
    const today = new Date().toISOString().slice(0, 10)
    return [
      {
        id: 'invoice_number',
        header: 'Number',
        width: 120,
        sort: (invoice) => invoice.invoice_number,
        cell: (invoice) => invoice.invoice_number,
      },
      {
        id: 'contact_name',
        minWidth: 160,
        header: 'Customer',
        sort: (invoice) => invoice.contact_name,
        cell: (invoice) => invoice.contact_name ?? 'Walk-in Customer',
      },
      {
        id: 'issue_date',
        spare: 1,
        header: 'Issued',
        width: 120,
        sort: (invoice) => invoice.issue_date,
        cell: (invoice) => formats.day(invoice.issue_date),
      },
      {
        id: 'due_date',
        spare: 2,
        header: 'Due',
        width: 120,
        sort: (invoice) => invoice.due_date,
        cell: (invoice) => formats.day(invoice.due_date),
      },
      {
        id: 'status',
        header: 'Status',
        width: 110,
        sort: (invoice) => shownInvoiceStatus(invoice, today),
        cell: (invoice) => <DocumentStatus status={shownInvoiceStatus(invoice, today)} />,
      },
      {
        id: 'total',
        spare: 3,
        header: 'Total',
        width: 130,
        align: 'right',
        sort: (invoice) => invoice.total,
        cell: (invoice) => formats.money(invoice.total, invoice.currency),
      },
      {
        id: 'amount_paid',
        header: 'Paid',
        width: 130,
        align: 'right',
        hidden: true,
        sort: (invoice) => invoice.amount_paid,
        cell: (invoice) =>
          invoice.amount_paid ? formats.money(invoice.amount_paid, invoice.currency) : '-',
      },
      {
        id: 'amount_due',
        header: 'Balance due',
        width: 130,
        align: 'right',
        sort: (invoice) => invoice.amount_due,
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
      kind="invoice"
      label="Invoices"
      icon={FileText}
      filters={filters}
      columns={columns}
      add={canEdit ? add : undefined}
      onOpen={({ id }) => onOpen(id)}
      rowCommands={({ id }) => [
        {
          id: `invoice.duplicate.${id}`,
          label: 'Duplicate',
          icon: Copy,
          available: canEdit,
          run: async () => onOpen((await duplicateInvoice(companyId!, id)).id),
        },
      ]}
      description="What you bill your customers, and what they still owe."
    >
      <OwedFigures kind="invoice" />
    </DocumentList>
  )
}
