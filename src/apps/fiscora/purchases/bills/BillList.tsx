import { Copy, FilePlus2, ReceiptText } from 'lucide-react'
import type { Command } from '#core/ui/commands.ts'
import { useMay } from '../../access/CapabilityGate.tsx'
import { useCompanyContext } from '../../frame/FinanceAppState.tsx'
import { DocumentList } from '../../trade/DocumentList.tsx'
import { OwedFigures } from '../../trade/OwedFigures.tsx'
import { useOwedColumns } from '../../trade/useOwedColumns.tsx'
import { duplicateBill } from './bills.ts'

const filters = [
  { value: 'draft', label: 'Drafts' },
  { value: 'unpaid', label: 'Unpaid' },
  { value: 'overdue', label: 'Overdue' },
  { value: 'paid', label: 'Paid' },
]

export function BillList({ onOpen }: { onOpen: (id: string) => void }) {
  const { companyId } = useCompanyContext()
  const canEdit = useMay('purchases.edit')
  const add: Command = {
    id: 'bill.add',
    label: 'New bill',
    icon: FilePlus2,
    shortcut: 'n',
    run: () => onOpen('new'),
  }
  const columns = useOwedColumns('Vendor')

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
