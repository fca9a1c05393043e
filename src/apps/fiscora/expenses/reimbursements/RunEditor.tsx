import { useQuery } from '@tanstack/react-query'
import { ArrowLeft, WalletCards } from 'lucide-react'
import { useMemo, useRef, useState } from 'react'
import { BackendError } from '#core/data/errors.ts'
import { CommandButton } from '#core/ui/CommandControls.tsx'
import { type Command, useCommands } from '#core/ui/commands.ts'
import { type Column, DataTable } from '#core/ui/DataTable.tsx'
import { DatePicker } from '#core/ui/DatePicker.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { Field } from '#core/ui/Field.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { Notice } from '#core/ui/Notice.tsx'
import { NumericInput } from '#core/ui/NumericInput.tsx'
import { Select } from '#core/ui/Select.tsx'
import { goToUnreadField } from '#core/ui/unreadField.ts'
import { useRowSelection } from '#core/ui/useRowSelection.ts'
import { type Day, dayOf } from '#lib/day.ts'
import { pickReimbursableExpenses, type ReimbursableExpense } from '#lib/expenses/reimbursements.ts'
import { exactSum, numberText, typedNumber } from '#lib/number.ts'
import { plural } from '#lib/text.ts'
import { useCompanyContext } from '../../frame/FinanceAppState.tsx'
import { useFinanceFormats } from '../../frame/formats.ts'
import { friendlyErrorMessage } from '../../kit/friendlyErrorMessage.ts'
import { bankAccounts } from '../../trade/choices.ts'
import {
  owedExpenses,
  payoutMethods,
  useReimbursementRuns,
  type WholeRun,
} from './useReimbursementRuns.ts'
import { useReviewerProfiles } from './useReviewerProfiles.ts'

interface RunEditorProps {
  /** A draft; without one, a new run. */
  run?: WholeRun
  onClose: (id?: string) => void
}

const everyone = 'everyone'

/** The expenses to pay back, chosen among all that are owed, and from where. */
export function RunEditor({ run, onClose }: RunEditorProps) {
  const { companyId } = useCompanyContext()
  const formats = useFinanceFormats()
  const { createRun } = useReimbursementRuns()
  const query = useQuery(owedExpenses(companyId, run?.id))
  const banks = bankAccounts.useList(companyId).rows.filter(({ is_active }) => is_active)
  const [day, setDay] = useState<Day | null>(run?.payment_date ?? dayOf(new Date()))
  const [method, setMethod] = useState(run?.payment_method ?? 'bank_transfer')
  const [chosenBank, setBank] = useState(run?.bank_account_id ?? undefined)
  const [chosenCurrency, setCurrency] = useState(run?.currency)
  const [rate, setRate] = useState(numberText(run?.exchange_rate))
  const [spentBy, setSpentBy] = useState<Day | null>(null)
  const [employee, setEmployee] = useState(everyone)
  const [mistake, setMistake] = useState<string>()

  const all = query.data
  const currencies = [...new Set(all?.map(({ currency }) => currency))].sort()
  const currency =
    chosenCurrency ??
    (currencies.includes(formats.currency) ? formats.currency : currencies[0]) ??
    formats.currency
  const isForeign = currency !== formats.currency
  const bank = chosenBank ?? banks.find((each) => each.currency === currency)?.id ?? banks[0]?.id
  const offered = useMemo(
    () =>
      all &&
      pickReimbursableExpenses(all, {
        runCurrency: currency,
        paidBy: spentBy,
        employeeIds: employee === everyone ? [] : [employee],
      }),
    [all, currency, spentBy, employee],
  )
  const { nameOf } = useReviewerProfiles(all?.map(({ submitted_by }) => submitted_by) ?? [])
  const people = [...new Set(all?.flatMap(({ submitted_by }) => submitted_by ?? []))]
  const selection = useRowSelection(() => run?.lines.map(({ expense_id }) => expense_id) ?? [])
  const chosen = offered?.filter(({ id }) => selection.selected.has(id)) ?? []
  const total = exactSum(chosen.map(({ amount }) => amount))

  const fields = useRef<HTMLDivElement>(null)
  const save = async () => {
    if (goToUnreadField(fields.current)) return
    try {
      const saved = await createRun({
        header: {
          ...(run && { id: run.id }),
          payment_date: day,
          payment_method: method,
          bank_account_id: bank ?? null,
          currency,
          exchange_rate: isForeign ? typedNumber(rate) : null,
        },
        lines: chosen.map(({ id, submitted_by, amount }) => ({
          expense_id: id,
          employee_user_id: submitted_by,
          amount,
        })),
        expenses: all ?? [],
      })
      onClose(saved.id)
    } catch (cause) {
      if (cause instanceof BackendError) cause.isShown = true
      setMistake(friendlyErrorMessage(cause))
    }
  }
  const keep: Command = {
    id: 'reimbursement.save',
    label: chosen.length > 0 ? `Save run of ${formats.money(total, currency)}` : 'Save run',
    shortcut: '⌘Enter',
    available: chosen.length > 0,
    run: save,
  }
  useCommands([keep])

  const columns = useMemo<Column<ReimbursableExpense>[]>(
    () => [
      {
        id: 'person',
        header: 'Employee',
        width: 160,
        sort: ({ submitted_by }) => nameOf(submitted_by),
        cell: ({ submitted_by }) => nameOf(submitted_by),
      },
      {
        id: 'date',
        header: 'Date',
        width: 104,
        spare: 1,
        sort: ({ date }) => date,
        cell: ({ date }) => formats.day(date),
      },
      {
        id: 'description',
        header: 'Expense',
        minWidth: 200,
        sort: ({ description }) => description,
        cell: ({ description }) => description,
      },
      {
        id: 'amount',
        header: 'Amount',
        width: 130,
        align: 'right',
        sort: ({ amount }) => amount,
        cell: ({ amount, currency: own }) => formats.money(amount, own),
      },
    ],
    [formats, nameOf],
  )

  return (
    <div className="flex min-h-0 flex-1 flex-col gap-4">
      <div className="flex shrink-0 items-center gap-2">
        <IconButton icon={ArrowLeft} label="Back" onClick={() => onClose()} />
        <h2 className="truncate font-semibold text-lg">
          {run ? `Edit ${run.run_number}` : 'New reimbursement run'}
        </h2>
        <div className="ml-auto flex items-center gap-3">
          <span className="text-muted-foreground tabular-nums">
            {plural(chosen.length, 'expense')}
          </span>
          <CommandButton command={keep} size="sm" variant="default" />
        </div>
      </div>
      <div ref={fields} className="grid shrink-0 grid-cols-3 gap-3">
        <Field label="Payment date">
          <DatePicker value={day} onValueChange={setDay} />
        </Field>
        <Field label="Method">
          <Select value={method} options={payoutMethods} onValueChange={setMethod} />
        </Field>
        <Field label="Pay from">
          <Select
            value={bank ?? null}
            placeholder="No bank account yet"
            disabled={banks.length === 0}
            options={banks.map(({ id, account_name }) => ({ value: id, label: account_name }))}
            onValueChange={setBank}
          />
        </Field>
        {people.length > 1 && (
          <Field label="Show expenses of">
            <Select
              value={employee}
              options={[
                { value: everyone, label: 'Everyone' },
                ...people.map((id) => ({ value: id, label: nameOf(id) })),
              ]}
              onValueChange={setEmployee}
            />
          </Field>
        )}
        <Field label="Spent until" optional>
          <DatePicker value={spentBy} onValueChange={setSpentBy} />
        </Field>
        {currencies.length > 1 && (
          <Field label="Currency">
            <Select
              value={currency}
              options={currencies.map((value) => ({ value, label: value }))}
              onValueChange={(value) => {
                setCurrency(value)
                selection.clear()
              }}
            />
          </Field>
        )}
        {isForeign && (
          <Field label={`${currency} for one ${formats.currency}`} optional>
            <NumericInput value={rate} step="0.0001" noFormat onChange={setRate} />
          </Field>
        )}
      </div>
      {mistake && <Notice tone="destructive">{mistake}</Notice>}
      <DataTable
        label="Expenses to repay"
        columns={columns}
        rows={offered}
        query={query}
        rowId={({ id }) => id}
        selection={selection}
        fill
        empty={
          <EmptyState
            icon={WalletCards}
            title="Nothing to repay"
            description="Expenses on a personal card show here once they are approved, until they are in a run."
          />
        }
      />
    </div>
  )
}
