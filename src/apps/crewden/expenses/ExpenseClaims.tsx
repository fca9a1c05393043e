/*
 * Lists the workspace's expense claims in a table and opens the dialog for a new one. The rows
 * come from a query keyed by workspace, while names are looked up among the crew's people. The
 * flags on me decide whether the list shows at all, whether claiming is offered, and whether a row
 * leads on to finance. One command object serves the shortcut, the button and the empty state.
 */
import { useQuery } from '@tanstack/react-query'
import { Plus, Receipt } from 'lucide-react'
import { useState } from 'react'
import { useNavigate } from 'react-router'
import { supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { tableQuery } from '#core/data/queries.ts'
import { StatusBadge } from '#core/ui/Badge.tsx'
import { CommandButton } from '#core/ui/CommandControls.tsx'
import { type Command, useCommands } from '#core/ui/commands.ts'
import { type Column, DataTable } from '#core/ui/DataTable.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { useNotation, writeMoney } from '#core/ui/notation.ts'
import { NoFinance } from '../payroll/PayrollPage.tsx'
import { statusTone, wordsOf } from '../records/module.ts'
import { nameOf } from '../records/people.ts'
import { useCrew } from '../records/useCrew.ts'
import { ClaimDialog } from './ClaimDialog.tsx'
import { emojiOf } from './claimCategories.ts'

/**
 * The key carries the workspace, so each workspace has its own cached list. The table named here
 * is the one ClaimDialog lists under its changes, although the rows are read from
 * crewden_expense_claims; the two must stay in step.
 */
const claimsOf = (workspaceId: string | undefined) =>
  tableQuery({
    key: ['crewden-expense-claims', workspaceId ?? null],
    tables: ['ledgra_expenses'],
    enabled: Boolean(workspaceId),
    read: async () => {
      const claims = supabase
        .from('crewden_expense_claims')
        .select()
        .eq('workspace_id', workspaceId!)
      // Many claims can share a day, so the id breaks ties and keeps the order, and with it the
      // cut at 500, the same from read to read. Older claims beyond the 500 don't appear.
      const newest = claims.order('expense_date', { ascending: false }).order('id').limit(500)
      return dataOf(await newest) ?? []
    },
  })
/**
 * The row type is derived from what the query function resolves to, so it follows the select above
 * by itself.
 */
type Claim = Awaited<ReturnType<NonNullable<ReturnType<typeof claimsOf>['queryFn']>>>[number]

/** What people paid for the company. Each claim is an expense in finance, so that no receipt is repaid twice. */
export default function ExpenseClaims() {
  const { workspaceId, byId, me } = useCrew()
  const navigate = useNavigate()
  const { day: writeDay } = useNotation()
  const [isClaiming, setClaiming] = useState(false)
  const query = useQuery(claimsOf(workspaceId))
  // Serves both as the cell and as the sort value, so the column sorts by the name shown. A claim
  // without an employee, or with one not in byId, reads 'Unknown'.
  const whoOf = ({ employee_id }: Claim) => {
    const person = byId.get(employee_id ?? '')
    return person ? nameOf(person) : 'Unknown'
  }
  const claim: Command = {
    id: 'expense.claim',
    label: 'Claim an expense',
    icon: Plus,
    shortcut: 'n',
    available: me.claims_expenses,
    run: () => setClaiming(true),
  }
  useCommands([claim])
  const columns: Column<Claim>[] = [
    {
      id: 'title',
      header: 'What for',
      minWidth: 200,
      sort: ({ title }) => title,
      cell: ({ title, category }) => `${emojiOf(category)} ${title}`,
    },
    {
      id: 'who',
      header: 'Who',
      sort: whoOf,
      cell: whoOf,
    },
    {
      id: 'day',
      header: 'Day',
      width: 120,
      sort: ({ expense_date }) => expense_date,
      // A claim without a date gets an empty cell rather than going through writeDay.
      cell: ({ expense_date }) => expense_date && writeDay(expense_date),
    },
    {
      id: 'amount',
      header: 'Amount',
      width: 130,
      align: 'right',
      // Converted so that the sort value is a number: as text, '9' would come after '10'.
      sort: ({ amount }) => Number(amount),
      cell: ({ amount, currency }) => writeMoney(Number(amount), currency ?? 'USD'),
    },
    {
      id: 'status',
      header: 'Status',
      width: 130,
      sort: ({ status }) => status,
      cell: ({ status }) => (
        <StatusBadge tone={statusTone(status ?? '')}>{wordsOf(status ?? '')}</StatusBadge>
      ),
    },
  ]
  // This return has to stay below the hooks, since React needs the same hooks to run in the same
  // order on each render.
  if (!me.has_finance) return <NoFinance />
  return (
    <>
      <div className="flex shrink-0 flex-wrap items-center gap-3">
        <p className="min-w-0 flex-1 text-muted-foreground">
          What people paid for the company. Finance approves each claim and pays it back.
        </p>
        {me.claims_expenses && <CommandButton command={claim} variant="default" />}
      </div>
      <DataTable
        label="Expense claims"
        columns={columns}
        rows={query.data}
        query={query}
        rowId={({ id }) => id!}
        {...(me.opens_expenses && { onOpen: () => navigate('/fiscora/expenses') })}
        fill
        empty={
          <EmptyState
            icon={Receipt}
            title="No expense claims yet"
            description="What people paid for the company, and when they get it back."
            {...(me.claims_expenses && { actionLabel: claim.label, onAction: claim.run })}
          />
        }
      />
      {isClaiming && <ClaimDialog onClose={() => setClaiming(false)} />}
    </>
  )
}
