import { useQuery } from '@tanstack/react-query'
import { WalletCards } from 'lucide-react'
import { useMemo, useRef, useState } from 'react'
import { CommandButton } from '#core/ui/CommandControls.tsx'
import { type Command, useCommands } from '#core/ui/commands.ts'
import { type Column, DataTable } from '#core/ui/DataTable.tsx'
import { DatePicker } from '#core/ui/DatePicker.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { Field } from '#core/ui/Field.tsx'
import { Notice } from '#core/ui/Notice.tsx'
import { Select } from '#core/ui/Select.tsx'
import { goToUnreadField } from '#core/ui/unreadField.ts'
import { useRowSelection } from '#core/ui/useRowSelection.ts'
import type { Day } from '#lib/day.ts'
import { pickReimbursableExpenses, type ReimbursableExpense } from '#lib/expenses/reimbursements.ts'
import { exactSum } from '#lib/number.ts'
import { plural } from '#lib/text.ts'
import { useCompanyContext } from '../../frame/FinanceAppState.tsx'
import { useFinanceFormats } from '../../frame/formats.ts'
import { RecordHead } from '../../kit/RecordHead.tsx'
import { shownFailure } from '../../kit/shownFailure.ts'
import { RunTermsFields, useRunTerms } from '../../trade/runs/RunTerms.tsx'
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
  const terms = useRunTerms(companyId, query.data, run)
  const { currency } = terms.header
  const [spentBy, setSpentBy] = useState<Day | null>(null)
  const [employee, setEmployee] = useState(everyone)
  const [mistake, setMistake] = useState<string>()

  const all = query.data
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
  // What the filters hide stays chosen.
  const chosen = pickReimbursableExpenses(all ?? [], { runCurrency: currency }).filter(({ id }) =>
    selection.selected.has(id),
  )
  const total = exactSum(chosen.map(({ amount }) => amount))

  const page = useRef<HTMLDivElement>(null)
  const save = async () => {
    if (goToUnreadField(page.current)) return
    // Whoever approves it couldn't have it paid.
    if (!terms.header.bank_account_id) {
      setMistake('Add a bank or cash account under Banking first: the money comes from there.')
      return
    }
    try {
      const saved = await createRun({
        header: {
          ...(run && { id: run.id }),
          ...terms.header,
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
      setMistake(shownFailure(cause))
    }
  }
  const keep: Command = {
    id: 'reimbursement.save',
    label: chosen.length > 0 ? `Save run of ${formats.money(total, currency)}` : 'Save run',
    shortcut: '⌘Enter',
    available: chosen.length > 0 && terms.isReady,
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
    <div ref={page} className="flex min-h-0 flex-1 flex-col gap-4">
      <RecordHead
        title={run ? `Edit ${run.run_number}` : 'New reimbursement run'}
        back="Back"
        onBack={() => onClose()}
      >
        <span className="mr-1 text-muted-foreground tabular-nums">
          {plural(chosen.length, 'expense')}
        </span>
        <CommandButton command={keep} size="sm" variant="default" />
      </RecordHead>
      <RunTermsFields
        terms={terms}
        methods={payoutMethods}
        onCurrencyChange={selection.clear}
        className="grid-cols-3"
      >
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
      </RunTermsFields>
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
