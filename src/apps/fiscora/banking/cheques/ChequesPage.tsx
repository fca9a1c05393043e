import { Ban, Banknote, Plus, Printer, Trash2 } from 'lucide-react'
import { useMemo, useState } from 'react'
import { PaperPreview } from '#core/papers/PaperPreview.tsx'
import { printPaper } from '#core/papers/printPaper.ts'
import { StatusBadge, type Tone } from '#core/ui/Badge.tsx'
import { Button } from '#core/ui/Button.tsx'
import { CommandButton } from '#core/ui/CommandControls.tsx'
import { type Command, useCommands } from '#core/ui/commands.ts'
import { type Column, DataTable } from '#core/ui/DataTable.tsx'
import { Dialog, DialogBody, DialogClose, DialogFooter } from '#core/ui/Dialog.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { Input } from '#core/ui/Input.tsx'
import { Toolbar } from '#core/ui/Page.tsx'
import { SearchField } from '#core/ui/SearchField.tsx'
import { buildChequePaper } from '#lib/banking/buildChequePaper.ts'
import { matchesSearch, plural } from '#lib/text.ts'
import { useMay } from '../../access/CapabilityGate.tsx'
import { useCompanyContext } from '../../frame/FinanceAppState.tsx'
import { useFinanceFormats } from '../../frame/formats.ts'
import { useActiveCompany } from '../../frame/useCompanies.ts'
import { bankAccounts } from '../../trade/choices.ts'
import { tellFailure } from '../tellFailure.ts'
import { ChequeDialog } from './ChequeDialog.tsx'
import { type Cheque, useCheques } from './cheques.ts'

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
        <div className="ml-auto flex gap-2">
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
          <EmptyState
            icon={Banknote}
            title={search ? 'No cheques like these' : 'No cheques yet'}
            description="Write them here, print them together, and keep track of each number."
            command={!search && add}
          />
        }
      />
      {isAdding && <ChequeDialog onClose={() => setIsAdding(false)} />}
      {printed && (
        <PrintDialog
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
        <VoidDialog
          cheque={voided}
          onVoid={(reason) => voidCheque({ id: voided.id, reason })}
          onClose={() => setVoided(undefined)}
        />
      )}
    </>
  )
}

interface PrintDialogProps {
  cheques: Cheque[]
  onPrinted: () => Promise<void>
  onClose: () => void
}

function PrintDialog({ cheques, onPrinted, onClose }: PrintDialogProps) {
  const company = useActiveCompany()
  const formats = useFinanceFormats()
  const banks = bankAccounts.useList(company?.id).rows
  const [wasSent, setWasSent] = useState(false)
  const paper = useMemo(
    () =>
      buildChequePaper(
        cheques.map((cheque) => {
          const bank = banks.find(({ id }) => id === cheque.bank_account_id)
          return {
            ...cheque,
            currency: bank?.currency ?? formats.currency,
            bank: bank?.institution_name ?? bank?.account_name,
            account: bank?.account_number_masked,
          }
        }),
        {
          company: company?.legal_name || company?.name || '',
          day: formats.day,
          money: formats.money,
        },
      ),
    [cheques, banks, company, formats],
  )
  const isVoid = cheques.some(({ status }) => status === 'voided')
  return (
    <Dialog
      open
      onOpenChange={onClose}
      title={cheques.length === 1 ? paper.title : `Print ${plural(cheques.length, 'cheque')}`}
      description={
        wasSent ? 'Did they come out well? Marked as printed, they leave the pile.' : undefined
      }
      size="lg"
      isLive
    >
      <DialogBody>
        <PaperPreview paper={paper} className="h-[60dvh]" />
      </DialogBody>
      <DialogFooter>
        <DialogClose>Close</DialogClose>
        {!isVoid && (
          <>
            <Button
              variant={wasSent ? 'outline' : 'default'}
              onClick={() => {
                printPaper(paper)
                setWasSent(true)
              }}
            >
              <Printer aria-hidden />
              Print
            </Button>
            {cheques.some(({ status }) => status === 'draft') && (
              <Button variant={wasSent ? 'default' : 'outline'} onClick={onPrinted}>
                Mark as printed
              </Button>
            )}
          </>
        )}
      </DialogFooter>
    </Dialog>
  )
}

interface VoidDialogProps {
  cheque: Cheque
  onVoid: (reason: string) => Promise<unknown>
  onClose: () => void
}

function VoidDialog({ cheque, onVoid, onClose }: VoidDialogProps) {
  const [reason, setReason] = useState('')
  return (
    <FormDialog
      title={`Void cheque ${cheque.cheque_number ?? `to ${cheque.payee}`}`}
      submitLabel="Void cheque"
      size="sm"
      destructive
      onSubmit={async () => void (await onVoid(reason))}
      onClose={onClose}
    >
      <Field label="Reason">
        <Input value={reason} placeholder="e.g. Lost in the post" onValueChange={setReason} />
      </Field>
    </FormDialog>
  )
}
