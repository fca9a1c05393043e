import { FileSpreadsheet } from 'lucide-react'
import { useEffect, useMemo, useState } from 'react'
import { ColumnMatching } from '#core/tables/ColumnMatching.tsx'
import { ConventionChoice } from '#core/tables/ConventionChoice.tsx'
import { SheetChoice } from '#core/tables/SheetChoice.tsx'
import { TableFileDrop } from '#core/tables/TableFileDrop.tsx'
import { useTableImport } from '#core/tables/useTableImport.ts'
import { Button } from '#core/ui/Button.tsx'
import { Checkbox } from '#core/ui/Checkbox.tsx'
import { type Column, DataTable } from '#core/ui/DataTable.tsx'
import { Dialog, DialogBody, DialogClose, DialogFooter } from '#core/ui/Dialog.tsx'
import { EmptyHint } from '#core/ui/EmptyState.tsx'
import { Field } from '#core/ui/Field.tsx'
import { Form } from '#core/ui/Form.tsx'
import { Notice } from '#core/ui/Notice.tsx'
import { Progress } from '#core/ui/Progress.tsx'
import { guessColumns } from '#lib/banking/guessColumns.ts'
import { parseBankStatementFile, type StatementLine } from '#lib/banking/parseBankStatement.ts'
import { readStatementMetadata } from '#lib/banking/statementMetadata.ts'
import { exactSum } from '#lib/number.ts'
import { findHeaderRow } from '#lib/tables/fields.ts'
import { plural } from '#lib/text.ts'
import { useCompanyContext } from '../../frame/FinanceAppState.tsx'
import { useFinanceFormats } from '../../frame/formats.ts'
import { bankAccounts } from '../../trade/choices.ts'
import { BankAccountSelect } from '../accounts/BankAccountSelect.tsx'
import { ImportOutcomeView } from './ImportOutcomeView.tsx'
import { type ImportOutcome, importStatement } from './importStatement.ts'
import { needsConsent, StatementDoubts } from './StatementDoubts.tsx'
import { useStatementDefaults } from './useStatementDefaults.ts'

const onlyOne = <T,>(list: readonly T[]) => (list.length === 1 ? list[0] : undefined)
const figures = (text: string | null | undefined) => text?.replace(/\D/g, '') ?? ''

interface ImportStatementDialogProps {
  bankAccountId?: string
  /** One that was dropped on the screen. */
  file?: File
  onClose: () => void
  onShowOpen: (bankAccountId: string) => void
}

/** From a bank's file to lines that are recognised, matched and posted. */
export function ImportStatementDialog({
  bankAccountId,
  file,
  onClose,
  onShowOpen,
}: ImportStatementDialogProps) {
  const { companyId } = useCompanyContext()
  const formats = useFinanceFormats()
  const { fields, invert, matching, simpleRules } = useStatementDefaults()
  const banks = bankAccounts.useList(companyId).rows
  const table = useTableImport(fields)
  const [chosen, setChosen] = useState<string>()
  const [showsColumns, setShowsColumns] = useState(false)
  const [accepts, setAccepts] = useState(false)
  const [turned, setTurned] = useState<boolean>()
  const [outcome, setOutcome] = useState<ImportOutcome>()
  const [ruled, setRuled] = useState<{ done: number; total: number }>()

  // biome-ignore lint/correctness/useExhaustiveDependencies: the file it opened with, once.
  useEffect(() => {
    if (file) void table.open(file)
  }, [file])

  const cells = table.table?.sheets[table.sheet]?.rows
  const { match, conventions, setMatch } = table
  // Where no header says how much moved, what stands below them does.
  // biome-ignore lint/correctness/useExhaustiveDependencies: once for each sheet; people may change it.
  useEffect(() => {
    const { amount, credit, debit, txn_type } = match
    if (!cells || [amount, credit, debit, txn_type].some((column) => column !== null)) return
    const taken = Object.values(match)
    for (const [key, column] of Object.entries(guessColumns(cells, conventions))) {
      if (match[key as keyof typeof match] === null && !taken.includes(column))
        setMatch(key, column)
    }
  }, [cells])
  const headerRow = useMemo(() => (cells ? findHeaderRow(cells, fields) : 0), [cells, fields])

  // The file may say which account it is of, and that counts for more than the one on screen.
  const told = useMemo(
    () => readStatementMetadata(cells ?? [], headerRow, match.currency),
    [cells, headerRow, match.currency],
  )
  const number = figures(told.account_number).slice(-4)
  const named = onlyOne(
    banks.filter(
      (bank) =>
        number.length === 4 &&
        [bank.account_number, bank.iban, bank.account_number_masked].some((text) =>
          figures(text).endsWith(number),
        ),
    ),
  )
  const likely =
    named ??
    banks.find(({ id }) => id === bankAccountId) ??
    onlyOne(banks.filter(({ currency }) => currency === told.currency)) ??
    onlyOne(banks)
  const account = chosen ?? likely?.id ?? ''
  const bank = banks.find(({ id }) => id === account)
  const currency = bank?.currency ?? (told.currency || formats.currency)
  const doubt =
    bank && told.currency && told.currency !== bank.currency
      ? `The file says ${told.currency}, and ${bank.account_name} is kept in ${bank.currency}.`
      : bank && named && named !== bank
        ? `The file names the account number of ${named.account_name}.`
        : undefined

  const isTurned = turned ?? bank?.statement_inverted ?? invert
  const statement = useMemo(
    () =>
      cells &&
      parseBankStatementFile(cells, {
        ...{ match, headerRow, invert: isTurned, currency },
        ...conventions,
      }),
    [cells, match, conventions, headerRow, isTurned, currency],
  )
  const lines = statement?.lines ?? []
  const problem = statement?.errors[0]
  const hasDoubt = Boolean(
    table.table &&
      Object.values(table.table.conventions.evidence).some(({ open, proof }) => open && !proof),
  )
  const total = (type: string) =>
    exactSum(lines.filter(({ txn_type }) => txn_type === type).map(({ amount }) => amount))

  const columns = useMemo<Column<StatementLine & { id: string }>[]>(
    () => [
      { id: 'date', header: 'Date', width: 110, cell: ({ date }) => formats.day(date) },
      { id: 'description', header: 'Description', cell: (line) => line.description || '—' },
      {
        id: 'in',
        header: 'Money in',
        width: 120,
        align: 'right',
        cell: (line) => (line.txn_type === 'credit' ? formats.money(line.amount, currency) : ''),
      },
      {
        id: 'out',
        header: 'Money out',
        width: 120,
        align: 'right',
        cell: (line) => (line.txn_type === 'debit' ? formats.money(line.amount, currency) : ''),
      },
    ],
    [formats, currency],
  )
  const rows = useMemo(
    () => (statement?.lines ?? []).map((line, i) => ({ ...line, id: String(i) })),
    [statement],
  )

  const submit = async () => {
    if (!bank) return { bank_account_id: 'Choose the account that this statement is of.' }
    if (!statement || !companyId) return
    if (needsConsent(statement) && !accepts) return { doubts: 'Say so first, or mend the file.' }
    setOutcome(
      await importStatement({
        companyId,
        bankAccountId: bank.id,
        fileName: table.table!.name,
        statement,
        isTurned,
        matching,
        simpleRules,
        onProgress: (done, total) => setRuled({ done, total }),
      }),
    )
  }

  if (outcome) {
    return (
      <ImportOutcomeView
        outcome={outcome}
        currency={currency}
        onClose={onClose}
        onShowOpen={() => {
          onShowOpen(account)
          onClose()
        }}
      />
    )
  }
  return (
    <Dialog
      open
      onOpenChange={onClose}
      title="Import a statement"
      description={table.table?.name}
      size="lg"
    >
      <Form onSubmit={submit}>
        <DialogBody data-dirty={table.table ? '' : undefined}>
          {banks.length === 0 ? (
            <EmptyHint
              icon={FileSpreadsheet}
              title="Create a bank account first"
              hint="The lines of a statement belong to one of the company’s accounts."
            />
          ) : !table.table || !statement ? (
            <TableFileDrop
              reading={table.reading}
              failure={table.failure}
              onFile={table.open}
              onCancel={table.close}
              title="Drop your bank’s file here, or choose it"
              hint="CSV, XLSX or XLS, as your online banking exports it"
            />
          ) : (
            <>
              <div className="grid grid-cols-2 items-end gap-4">
                <Field label="Bank account" name="bank_account_id">
                  <BankAccountSelect value={account} onValueChange={setChosen} />
                </Field>
                <p className="pb-1.5 text-muted-foreground tabular-nums">
                  {lines.length > 0 && (
                    <>
                      {formats.day(lines[0]!.date)} to {formats.day(lines.at(-1)!.date)}
                      <br />
                      {formats.money(total('credit'), currency)} in,{' '}
                      {formats.money(total('debit'), currency)} out
                    </>
                  )}
                </p>
              </div>
              <Checkbox
                label="The file shows money in and out the other way round, as many cards do"
                checked={isTurned}
                onCheckedChange={setTurned}
              />
              {doubt && <Notice tone="warning">{doubt} Check the account.</Notice>}
              <SheetChoice
                sheets={table.table.sheets}
                value={table.sheet}
                onValueChange={table.chooseSheet}
              />
              {(hasDoubt || showsColumns) && (
                <ConventionChoice
                  settled={table.table.conventions}
                  value={table.conventions}
                  onValueChange={table.setConventions}
                />
              )}
              {problem && <Notice tone="destructive">{problem}</Notice>}
              {(showsColumns || problem || table.missing.length > 0) && (
                <ColumnMatching {...table} onMatch={table.setMatch} />
              )}
              <StatementDoubts
                statement={statement}
                currency={currency}
                accepted={accepts}
                onAccept={setAccepts}
              />
              {lines.length > 0 && (
                <DataTable
                  label="Lines of the file"
                  columns={columns}
                  rows={rows}
                  rowId={({ id }) => id}
                  empty={null}
                  className="max-h-72 shrink-0"
                />
              )}
            </>
          )}
          {ruled && (
            <Progress
              label="The lines are in. Rules look at those they know"
              value={ruled.done}
              max={ruled.total}
              valueText={`${ruled.done} of ${ruled.total}`}
            />
          )}
        </DialogBody>
        <DialogFooter>
          {table.table && (
            <div className="-ml-2 mr-auto flex">
              <Button variant="ghost" onClick={table.close}>
                Another file
              </Button>
              <Button variant="ghost" onClick={() => setShowsColumns((shown) => !shown)}>
                {showsColumns ? 'Hide columns' : 'Columns and dates'}
              </Button>
            </div>
          )}
          <DialogClose>Cancel</DialogClose>
          {table.table && (
            <Button type="submit" disabled={lines.length === 0 || Boolean(problem)}>
              Import {plural(lines.length, 'line')}
            </Button>
          )}
        </DialogFooter>
      </Form>
    </Dialog>
  )
}
