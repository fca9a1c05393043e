import { Copy, FilePlus2, FileText } from 'lucide-react'
import type { Command } from '#core/ui/commands.ts'
import { useMay } from '../../access/CapabilityGate.tsx'
import { useCompanyContext } from '../../frame/FinanceAppState.tsx'
import { DocumentList } from '../../trade/DocumentList.tsx'
import { OwedFigures } from '../../trade/OwedFigures.tsx'
import { useOwedColumns } from '../../trade/useOwedColumns.tsx'
import { duplicateInvoice } from './invoices.ts'

const filters = [
  { value: 'draft', label: 'Drafts' },
  { value: 'unpaid', label: 'Unpaid' },
  { value: 'overdue', label: 'Overdue' },
  { value: 'paid', label: 'Paid' },
]

export function InvoiceList({ onOpen }: { onOpen: (id: string) => void }) {
  const { companyId } = useCompanyContext()
  const canEdit = useMay('sales.edit')

  const add: Command = {
    id: 'invoice.add',
    label: 'New invoice',
    icon: FilePlus2,
    shortcut: 'n',
    run: () => onOpen('new'),
  }
  const columns = useOwedColumns('Customer', 'Walk-in Customer')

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
