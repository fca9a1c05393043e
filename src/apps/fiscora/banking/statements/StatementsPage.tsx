import { useQuery } from '@tanstack/react-query'
import { FileSpreadsheet, Trash2 } from 'lucide-react'
import { useMemo, useState } from 'react'
import type { Row } from '#core/data/client.ts'
import { type Column, DataTable } from '#core/ui/DataTable.tsx'
import { Dialog, DialogBody, DialogClose, DialogFooter } from '#core/ui/Dialog.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { writeFigure } from '#core/ui/notation.ts'
import { useMay } from '../../access/CapabilityGate.tsx'
import { useCompanyContext } from '../../frame/FinanceAppState.tsx'
import { useFinanceFormats } from '../../frame/formats.ts'
import { useConfirm } from '../../kit/useConfirm.ts'
import { bankAccounts } from '../../trade/choices.ts'
import {
  type BankStatementRecord,
  bankStatementLines,
  bankStatements,
  sumStatement,
} from './bankStatements.ts'

/** The files that were imported, each as its bank wrote it. */
export default function StatementsPage() {
  const { companyId } = useCompanyContext()
  const formats = useFinanceFormats()
  const confirm = useConfirm()
  const canEdit = useMay('banking.edit')
  const { query } = bankStatements.useList(companyId)
  const banks = bankAccounts.useList(companyId).rows
  const [shown, setShown] = useState<BankStatementRecord>()
  const columns = useMemo<Column<BankStatementRecord>[]>(
    () => [
      {
        id: 'file',
        header: 'File',
        sort: ({ file_name }) => file_name,
        cell: ({ file_name }) => file_name,
      },
      {
        id: 'account',
        header: 'Account',
        width: 200,
        cell: ({ bank_account_id }) =>
          banks.find(({ id }) => id === bank_account_id)?.account_name ?? '—',
      },
      {
        id: 'lines',
        header: 'Lines',
        width: 80,
        align: 'right',
        sort: ({ line_count }) => line_count,
        cell: ({ line_count }) => writeFigure(line_count),
      },
      {
        id: 'added',
        header: 'New',
        width: 80,
        align: 'right',
        cell: ({ added_count }) => writeFigure(added_count),
      },
      {
        id: 'uploaded',
        header: 'Imported',
        width: 180,
        sort: ({ uploaded_at }) => uploaded_at,
        cell: ({ uploaded_at }) => formats.moment(uploaded_at),
      },
    ],
    [banks, formats],
  )
  return (
    <>
      <DataTable
        label="Statements"
        columns={columns}
        rows={query.data}
        query={query}
        rowId={({ id }) => id}
        onOpen={setShown}
        rowCommands={({ id, file_name }) => [
          {
            id: `statement.remove.${id}`,
            label: 'Delete',
            icon: Trash2,
            destructive: true,
            available: canEdit,
            run: async () => {
              const agreed = await confirm({
                title: `Delete ${file_name}?`,
                description: 'The lines that it brought to the account stay.',
                confirmLabel: 'Delete statement',
              })
              if (agreed) await bankStatements.remove(id)
            },
          },
        ]}
        fill
        empty={
          <EmptyState
            icon={FileSpreadsheet}
            title="No statements yet"
            description="Each file that you import under Lines is kept here as the bank wrote it."
          />
        }
      />
      {shown && <StatementDialog statement={shown} onClose={() => setShown(undefined)} />}
    </>
  )
}

type Line = Row<'ledgra_bank_statement_lines'>

function StatementDialog({
  statement,
  onClose,
}: {
  statement: BankStatementRecord
  onClose: () => void
}) {
  const formats = useFinanceFormats()
  const query = useQuery(bankStatementLines(statement.id))
  const money = (amount: number) => formats.money(amount, statement.currency)
  const sums = sumStatement(query.data ?? [])
  const columns: Column<Line>[] = [
    {
      id: 'date',
      header: 'Date',
      width: 110,
      cell: ({ date }) => (date ? formats.day(date) : '—'),
    },
    { id: 'description', header: 'Description', cell: ({ description }) => description ?? '—' },
    {
      id: 'reference',
      header: 'Reference',
      width: 110,
      cell: ({ reference_number }) => reference_number ?? '',
    },
    {
      id: 'amount',
      header: 'Amount',
      width: 120,
      align: 'right',
      cell: ({ amount }) => money(amount),
    },
    ...(sums.closingBalance !== undefined
      ? [
          {
            id: 'balance',
            header: 'Balance',
            width: 120,
            align: 'right' as const,
            cell: ({ balance }: Line) => (balance === null ? '' : money(balance)),
          },
        ]
      : []),
  ]
  const facts: [label: string, amount: number | undefined][] = [
    ['Opening balance', sums.openingBalance],
    ['Money in', sums.totalCredits],
    ['Money out', sums.totalDebits],
    ['Closing balance', sums.closingBalance],
  ]
  return (
    <Dialog
      open
      onOpenChange={onClose}
      title={statement.file_name}
      description={[statement.account_holder, statement.account_number].filter(Boolean).join(' · ')}
      size="lg"
      isLive
    >
      <DialogBody>
        <dl className="flex gap-8">
          {facts.map(
            ([label, amount]) =>
              amount !== undefined && (
                <div key={label}>
                  <dt className="text-muted-foreground text-xs">{label}</dt>
                  <dd className="font-semibold tabular-nums">{money(amount)}</dd>
                </div>
              ),
          )}
        </dl>
        <DataTable
          label="Lines"
          columns={columns}
          rows={query.data}
          query={query}
          rowId={({ id }) => id}
          empty={null}
          className="max-h-96"
        />
      </DialogBody>
      <DialogFooter>
        <DialogClose>Close</DialogClose>
      </DialogFooter>
    </Dialog>
  )
}
