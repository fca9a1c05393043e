/*
 * Shows what a fundraising round costs: budgets by category on top, then the expenses with their
 * totals. The budget part reads expenses and budgets by the id of the active round and matches the
 * two by category. Sums go through countedExpenses, so a rejected expense adds nothing to them. A
 * press on a status badge goes through stepTo to the expense records, while budgets are added and
 * changed through useEntryEditor, with a register narrowed to the categories that are still free.
 */
import { useMemo } from 'react'
import { CommandButton } from '#core/ui/CommandControls.tsx'
import { cn } from '#core/ui/cn.ts'
import { Figure, FigureRow } from '#core/ui/Figure.tsx'
import { useNotation } from '#core/ui/notation.ts'
import { Section } from '#core/ui/Page.tsx'
import { Panel } from '#core/ui/Panel.tsx'
import { exactSum } from '#lib/number.ts'
import { choicesOf, lookOf } from '../../parts/looks.ts'
import { LookBadge } from '../../parts/marks.tsx'
import { useMoney } from '../../parts/money.ts'
import { OpenEntries } from '../../parts/OpenEntries.tsx'
import { RowHead } from '../../parts/RowHead.tsx'
import { stepTo } from '../../parts/stepTo.ts'
import { useEntryEditor } from '../../parts/useEntryEditor.tsx'
import { useFundraiseState } from '../../records/fundraise.ts'
import { BudgetCard } from './BudgetCard.tsx'
import {
  budgets,
  EXPENSE_STATUSES,
  expenseCategoryStyles,
  expenses,
  type FundraiseExpense,
  nextExpenseStatus,
} from './expenses.ts'
import { countedExpenses, topVendors } from './spending.ts'

/**
 * Sorts a copy, because sort reorders the array it is called on and these rows belong to the
 * caller. Days are compared with <, so a later Day has to compare as the greater one.
 */
const newestFirst = <Row extends FundraiseExpense>(rows: readonly Row[]) =>
  [...rows].sort((a, b) => (a.date < b.date ? 1 : -1))

/** What the raise costs, against its budgets. */
export default function FundraiseExpenses() {
  const { money } = useMoney()
  const { shortDay } = useNotation()
  return (
    <>
      <Budgets />
      <OpenEntries
        title="Expenses"
        register={expenses}
        arrange={newestFirst}
        summary={(rows) => <Totals rows={rows} />}
        head={(expense) => {
          // A category is stored as plain text and may have no style of its own; it then takes the
          // look of admin, which therefore has to stay among the styles. The capital in Icon
          // matters: JSX reads a lower-case tag as an HTML element.
          const { icon: Icon, color } =
            expenseCategoryStyles[expense.category] ?? expenseCategoryStyles.admin!
          return (
            <RowHead
              lead={
                <span className="flex size-8 shrink-0 items-center justify-center rounded-full bg-accent">
                  <Icon aria-hidden className={cn('size-4', color)} />
                </span>
              }
              title={expense.description}
              detail={expense.vendor}
            >
              <span className="font-normal text-muted-foreground text-xs">
                {shortDay(expense.date)}
              </span>
              <span className="w-24 text-right font-semibold tabular-nums">
                {money(expense.amount)}
              </span>
            </RowHead>
          )
        }}
        trail={(expense) => <StatusButton expense={expense} />}
        body={({ notes }) => notes && <p className="whitespace-pre-line">{notes}</p>}
      />
    </>
  )
}

/** A press moves it one step on. */
function StatusButton({ expense }: { expense: FundraiseExpense }) {
  const { canEdit } = useFundraiseState()
  const { id, description, status } = expense
  // Undefined for a paid expense, which is the end of the line. A rejected one gets 'pending', so
  // a press takes it up again; no press here ever leads to 'rejected'.
  const next = nextExpenseStatus(status)
  const badge = <LookBadge look={lookOf(EXPENSE_STATUSES, status)} />
  // Whoever can't edit, and an expense with no next step, gets the same badge without a button
  // around it.
  if (!canEdit || !next) return badge
  const { label } = EXPENSE_STATUSES[next]
  // The label names the present status and the next one, as in "Pending: change Flights to
  // Approved", since the badge alone doesn't say what a press will do. The click handler doesn't
  // wait for stepTo to finish.
  return (
    <button
      type="button"
      title={`Change to ${label}`}
      aria-label={`${lookOf(EXPENSE_STATUSES, status).label}: change ${description} to ${label}`}
      className="finger-room rounded-sm hover:opacity-80"
      onClick={() => void stepTo(expenses.records, { id, name: description }, next, label)}
    >
      {badge}
    </button>
  )
}

function Totals({ rows }: { rows: readonly FundraiseExpense[] }) {
  const { money } = useMoney()
  // Filtered once for all four figures. With 200 paid, 100 approved, 50 pending and 400 rejected,
  // Spent is 350. A status outside the known four still counts in Spent, but in none of the other
  // figures.
  const counted = countedExpenses(rows)
  // Without a status it adds up everything counted. Asking for 'rejected' would give nothing, as
  // those rows are already gone.
  const sumOf = (status?: string) =>
    exactSum(counted.filter((row) => !status || row.status === status).map(({ amount }) => amount))
  // At most six vendors, the largest total first. Their percentages are of all that was counted,
  // including what went to vendors beyond the sixth, so they needn't add up to 100. With a single
  // vendor the ranking is left out.
  const vendors = topVendors(rows)
  return (
    <>
      <FigureRow>
        <Figure label="Spent" value={money(sumOf())} detail="Without what was rejected" />
        <Figure label="Paid" value={money(sumOf('paid'))} />
        <Figure label="Approved" value={money(sumOf('approved'))} detail="Still to be paid" />
        <Figure label="Pending" value={money(sumOf('pending'))} detail="Nobody approved it yet" />
      </FigureRow>
      {vendors.length > 1 && (
        <Panel title="Most went to">
          <ol className="grid grid-cols-1 gap-x-8 gap-y-1.5 @2xl/view:grid-cols-2">
            {vendors.map(({ vendor, total, percent }, i) => (
              <li key={vendor} className="flex items-center gap-3">
                <span className="w-4 text-muted-foreground tabular-nums">{i + 1}</span>
                <span className="min-w-0 flex-1 truncate">{vendor}</span>
                <span className="tabular-nums">{money(total)}</span>
                <span className="w-10 text-right text-muted-foreground tabular-nums">
                  {percent}%
                </span>
              </li>
            ))}
          </ol>
        </Panel>
      )}
    </>
  )
}

/** A category has one budget: those that have theirs aren't offered again. */
function useBudgetRegister() {
  const { activeRound } = useFundraiseState()
  const { rows } = budgets.records.useList(activeRound.id)
  // Builds a changed copy and leaves the shared budgets register as it is. The copy is made anew
  // only when the rows change.
  return useMemo((): typeof budgets => {
    const taken = new Set(rows.map(({ category }) => category))
    const choices = choicesOf(expenseCategoryStyles).map((choice) => ({
      ...choice,
      isPast: taken.has(choice.value),
    }))
    // The first category without a budget becomes the form's preset. Once each has one, this is
    // undefined and canAdd turns false.
    const free = choices.find(({ isPast }) => !isPast)
    return {
      ...budgets,
      canAdd: free !== undefined,
      fields: budgets.fields.map((field) =>
        field.key === 'category' ? { ...field, choices, initial: free?.value } : field,
      ),
    }
  }, [rows])
}

function Budgets() {
  const { activeRound } = useFundraiseState()
  const { rows: all } = expenses.records.useList(activeRound.id)
  // The editor gets the narrowed register, so its add command and its form follow the categories
  // still free.
  const { rows, add, menuOf, dialog } = useEntryEditor(useBudgetRegister())
  // Hidden only when there are neither budgets nor expenses. With expenses alone the section
  // stays, so that a first budget can be added. The return has to come after the hooks, which
  // React needs in the same order on each render.
  if (rows.length === 0 && all.length === 0) return null
  return (
    <Section title="Budgets" actions={add.available && <CommandButton command={add} />}>
      {rows.length > 0 && (
        <ul className="grid grid-cols-1 gap-3 @2xl/view:grid-cols-2 @5xl/view:grid-cols-3">
          {rows.map((budget) => (
            <BudgetCard
              key={budget.id}
              budget={budget}
              expenses={all.filter(({ category }) => category === budget.category)}
              menu={menuOf(budget)}
            />
          ))}
        </ul>
      )}
      {dialog}
    </Section>
  )
}
