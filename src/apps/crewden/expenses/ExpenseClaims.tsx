import { useQuery } from '@tanstack/react-query'
import { Receipt } from 'lucide-react'
import { useNavigate } from 'react-router'
import { supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { tableQuery } from '#core/data/queries.ts'
import { useColleagues } from '#core/talk/useColleagues.ts'
import { StatusBadge } from '#core/ui/Badge.tsx'
import { Button } from '#core/ui/Button.tsx'
import { type Column, DataTable } from '#core/ui/DataTable.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { useNotation } from '#core/ui/notation.ts'
import { formatCurrencyValue } from '#lib/money.ts'
import { NoFinance } from '../payroll/PayrollPage.tsx'
import { statusTone, wordsOf } from '../records/module.ts'
import { useCrew } from '../records/useCrew.ts'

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
      const newest = claims.order('expense_date', { ascending: false }).order('id').limit(500)
      return dataOf(await newest) ?? []
    },
  })
type Claim = Awaited<ReturnType<NonNullable<ReturnType<typeof claimsOf>['queryFn']>>>[number]

/** What people paid for the company. Each claim is an expense in finance, so that no receipt is repaid twice. */
export default function ExpenseClaims() {
  const { workspaceId, me } = useCrew()
  const navigate = useNavigate()
  const { day: writeDay } = useNotation()
  const colleagues = useColleagues()
  const query = useQuery(claimsOf(workspaceId))
  const nameOf = (id: string | null) => colleagues.find(({ userId }) => userId === id)?.name ?? ''
  const goToFinance = () => navigate('/fiscora/expenses')
  const columns: Column<Claim>[] = [
    { id: 'title', header: 'What for', sort: ({ title }) => title, cell: ({ title }) => title },
    {
      id: 'who',
      header: 'Who',
      sort: ({ submitted_by }) => nameOf(submitted_by),
      cell: ({ submitted_by }) => nameOf(submitted_by),
    },
    {
      id: 'day',
      header: 'Day',
      width: 120,
      sort: ({ expense_date }) => expense_date,
      cell: ({ expense_date }) => expense_date && writeDay(expense_date),
    },
    {
      id: 'amount',
      header: 'Amount',
      width: 130,
      align: 'right',
      sort: ({ amount }) => Number(amount),
      cell: ({ amount, currency }) => formatCurrencyValue(Number(amount), currency ?? 'USD'),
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
  if (!me.has_finance) return <NoFinance />
  return (
    <>
      <div className="flex shrink-0 flex-wrap items-center gap-3">
        <p className="min-w-0 flex-1 text-muted-foreground">
          A claim is entered, approved and repaid among the expenses of finance.
          {!me.claims_expenses && ' Whoever looks after finance can open them to you.'}
        </p>
        {me.claims_expenses && <Button onClick={goToFinance}>Claim an expense</Button>}
      </div>
      <DataTable
        label="Expense claims"
        columns={columns}
        rows={query.data}
        query={query}
        rowId={({ id }) => id!}
        onOpen={goToFinance}
        fill
        empty={
          <EmptyState
            icon={Receipt}
            title="No expense claims yet"
            description="What people paid for the company, and when they get it back."
            {...(me.claims_expenses && {
              actionLabel: 'Claim an expense',
              onAction: goToFinance,
            })}
          />
        }
      />
    </>
  )
}
