import { FileMinus, FilePlus2 } from 'lucide-react'
import { useMemo, useState } from 'react'
import { useFrame } from '#core/frame/useFrame.ts'
import type { Command } from '#core/ui/commands.ts'
import type { Column } from '#core/ui/DataTable.tsx'
import { useMay } from '../../access/CapabilityGate.tsx'
import { useFinanceFormats } from '../../frame/formats.ts'
import { DocumentList } from '../../trade/DocumentList.tsx'
import { DocumentStatus } from '../../trade/DocumentStatus.tsx'
import type { Listed } from '../../trade/documents.ts'
import { usePaper } from '../../trade/papers/usePaper.tsx'
import { NewCreditNoteDialog } from './NewCreditNoteDialog.tsx'
import { useCreditCommands } from './useCreditCommands.tsx'

type CreditNote = Listed<'credit_note'>

const filters = [
  { value: 'draft', label: 'Drafts' },
  { value: 'open', label: 'Open' },
  { value: 'closed', label: 'Used' },
]

export function CreditNoteList() {
  const formats = useFinanceFormats()
  const { open } = useFrame()
  const canPost = useMay('sales.post')
  const [isAdding, setIsAdding] = useState(false)
  const { paperCommand, paperDialog } = usePaper('credit_note')
  const { commandsOf, creditDialog } = useCreditCommands()
  const add: Command = {
    id: 'credit-note.add',
    label: 'New credit note',
    icon: FilePlus2,
    shortcut: 'n',
    run: () => setIsAdding(true),
  }
  const columns = useMemo<Column<CreditNote>[]>(
    () => [
      {
        id: 'credit_number',
        header: 'Number',
        width: 120,
        sort: (note) => note.credit_number,
        cell: (note) => note.credit_number,
      },
      {
        id: 'contact_name',
        minWidth: 160,
        header: 'Customer',
        sort: (note) => note.contact_name,
        cell: (note) => note.contact_name ?? '—',
      },
      {
        id: 'issue_date',
        spare: 2,
        header: 'Issued',
        width: 120,
        sort: (note) => note.issue_date,
        cell: (note) => formats.day(note.issue_date),
      },
      { id: 'reason', spare: 1, header: 'Reason', cell: (note) => note.reason ?? '—' },
      {
        id: 'status',
        header: 'Status',
        width: 110,
        sort: (note) => note.status,
        cell: (note) => (
          <DocumentStatus
            status={note.status}
            label={note.status === 'closed' ? 'Used' : undefined}
          />
        ),
      },
      {
        id: 'total',
        spare: 3,
        header: 'Total',
        width: 130,
        align: 'right',
        sort: (note) => note.total,
        cell: (note) => formats.money(note.total, note.currency),
      },
      {
        id: 'amount_remaining',
        header: 'Available',
        width: 130,
        align: 'right',
        sort: (note) => note.amount_remaining,
        cell: (note) => formats.money(note.amount_remaining ?? 0, note.currency),
      },
    ],
    [formats],
  )
  return (
    <>
      <DocumentList
        kind="credit_note"
        label="Credit notes"
        icon={FileMinus}
        filters={filters}
        columns={columns}
        add={canPost ? add : undefined}
        onOpen={({ id }) => open(`credit-notes/${id}`)}
        rowCommands={(note) => [
          paperCommand(note.id, note.credit_number),
          ...commandsOf({
            ...note,
            kind: 'credit_note',
            number: note.credit_number,
            amount_remaining: note.amount_remaining ?? 0,
          }).toReversed(),
        ]}
        description="What you owe a customer after a return or a change of price, to use on an invoice or to pay back."
      />
      {isAdding && <NewCreditNoteDialog onClose={() => setIsAdding(false)} />}
      {paperDialog}
      {creditDialog}
    </>
  )
}
