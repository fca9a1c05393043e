import { Ban, Banknote, Plus, Printer, Trash2 } from 'lucide-react'
import { useMemo, useState } from 'react'
import { StatusBadge, type Tone } from '#core/ui/Badge.tsx'
import { CommandButton } from '#core/ui/CommandControls.tsx'
import { type Command, useCommands } from '#core/ui/commands.ts'
import { type Column, DataTable } from '#core/ui/DataTable.tsx'
import { Toolbar } from '#core/ui/Page.tsx'
import { SearchField } from '#core/ui/SearchField.tsx'
import { matchesSearch } from '#lib/text.ts'
import { useMay } from '../../access/CapabilityGate.tsx'
import { useCompanyContext } from '../../frame/FinanceAppState.tsx'
import { useFinanceFormats } from '../../frame/formats.ts'
import { NoRows } from '../../kit/NoRows.tsx'
import { bankAccounts } from '../../trade/choices.ts'
import { tellFailure } from '../tellFailure.ts'
import { ChequeDialog } from './ChequeDialog.tsx'
import { type Cheque, useCheques } from './cheques.ts'
import { PrintChequesDialog } from './PrintChequesDialog.tsx'
import { VoidChequeDialog } from './VoidChequeDialog.tsx'

const statuses: Record<string, [label: string, tone: Tone]> = {
  draft: ['To print', 'warning'],
  printed: ['Printed', 'success'],
  issued: ['Issued', 'success'],
  voided: ['Void', 'neutral'],
}

export default function ChequesPage() {
  const { companyId } = useCompanyContext()
  const formats = useFinanceFormats()
  const canEdit = useMay('banking.edit')
  const { cheques, query, markPrinted, voidCheque, remove } = useCheques()
  const banks = bankAccounts.useList(companyId).rows
  const [search, setSearch] = useState('')
  const [isAdding, setIsAdding] = useState(false)
  const [printed, setPrinted] = useState<Cheque[]>()
  const [voided, setVoided] = useState<Cheque>()
  const drafts = cheques.filter(({ status }) => status === 'draft')

  const add: Command = {
    id: 'cheque.add',
    label: 'Write a cheque',
    icon: Plus,
    shortcut: 'n',
    available: canEdit && banks.length > 0,
    run: () => setIsAdding(true),
  }
  const print: Command = {
    id: 'cheque.print',
    label: drafts.length > 0 ? `Print ${drafts.length}` : 'Print',
    icon: Printer,
    available: canEdit && drafts.length > 0,
    run: () => setPrinted(drafts),
  }
  useCommands([add, print])

  const columns = useMemo<Column<Cheque>[]>(
    () => [
      {
        id: 'number',
        header: 'Number',
        width: 90,
        sort: ({ cheque_number }) => cheque_number,
        cell: ({ cheque_number }) => cheque_number ?? '—',
      },
      {
        id: 'payee',
        header: 'Payee',
        sort: ({ payee }) => payee,
        cell: ({ payee }) => payee,
      },
      {
        id: 'date',
        header: 'Date',
        width: 110,
        sort: ({ cheque_date }) => cheque_date,
        cell: ({ cheque_date }) => formats.day(cheque_date),
      },
      {
        id: 'bank',
        header: 'Drawn on',
        width: 170,
        cell: ({ bank_account_id }) =>
          banks.find(({ id }) => id === bank_account_id)?.account_name ?? '—',
      },
      {
        id: 'status',
        header: 'Status',
        width: 110,
        sort: ({ status }) => status,
        cell: ({ status, void_reason }) => {
          const [label, tone] = statuses[status] ?? [status, 'neutral']
          return (
            <span title={void_reason ?? undefined}>
              <StatusBadge tone={tone}>{label}</StatusBadge>
            </span>
          )
        },
      },
      {
        id: 'amount',
        header: 'Amount',
        width: 120,
        align: 'right',
        sort: ({ amount }) => amount,
        cell: ({ amount, bank_account_id }) =>
          formats.money(amount, banks.find(({ id }) => id === bank_account_id)?.currency),
      },
    ],
    [formats, banks],
  )
  const rows =
    query.data &&
    cheques.filter((cheque) =>
      matchesSearch(search, [cheque.payee, cheque.cheque_number, cheque.memo]),
    )
  return (
    <>
      <Toolbar>
        <SearchField label="Search cheques" value={search} onValueChange={setSearch} />
        <div className="ml-auto flex flex-wrap gap-2">
          {canEdit && <CommandButton command={print} size="sm" />}
          {canEdit && <CommandButton command={add} size="sm" variant="default" />}
        </div>
      </Toolbar>
      <DataTable
        label="Cheques"
        columns={columns}
        rows={rows}
        query={query}
        rowId={({ id }) => id}
        onOpen={(cheque) => setPrinted([cheque])}
        selectionCommands={
          canEdit
            ? (chosen) => {
                const valid = chosen.filter(({ status }) => status !== 'voided')
                return [
                  {
                    ...print,
                    label: 'Print',
                    available: valid.length > 0,
                    run: () => setPrinted(valid),
                  },
                ]
              }
            : undefined
        }
        rowCommands={(cheque) => [
          {
            id: `cheque.print.${cheque.id}`,
            label: 'Print',
            icon: Printer,
            available: canEdit && cheque.status !== 'voided',
            run: () => setPrinted([cheque]),
          },
          {
            id: `cheque.void.${cheque.id}`,
            label: 'Void',
            icon: Ban,
            destructive: true,
            available: canEdit && cheque.status !== 'voided',
            run: () => setVoided(cheque),
          },
          {
            id: `cheque.remove.${cheque.id}`,
            label: 'Delete',
            icon: Trash2,
            destructive: true,
            available: canEdit && cheque.status === 'draft',
            run: () => remove(cheque.id),
          },
        ]}
        fill
        empty={
          <NoRows
            icon={Banknote}
            name="cheques"
            isFiltered={search !== ''}
            description="Write them here, print them together, and keep track of each number."
            command={add}
          />
        }
      />
      {isAdding && <ChequeDialog onClose={() => setIsAdding(false)} />}
      {printed && (
        <PrintChequesDialog
          cheques={printed}
          onPrinted={async () => {
            try {
              await markPrinted(printed.map(({ id }) => id))
              setPrinted(undefined)
            } catch (error) {
              tellFailure(error)
            }
          }}
          onClose={() => setPrinted(undefined)}
        />
      )}
      {voided && (
        <VoidChequeDialog
          cheque={voided}
          onVoid={(reason) => voidCheque({ id: voided.id, reason })}
          onClose={() => setVoided(undefined)}
        />
      )}
    </>
  )
}
