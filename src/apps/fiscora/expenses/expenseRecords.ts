import { supabase, type TableName } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { callDatabase } from '#core/data/functions.ts'
import { queryClient, tableQuery } from '#core/data/queries.ts'
import { readAll } from '#core/data/readAll.ts'
import { write } from '#core/data/write.ts'
import type { Sort } from '#core/ui/DataTable.tsx'
import type { Json } from '#lib/database.generated.ts'
import { localToday } from '#lib/day.ts'
import type { ExpenseGroup, FinanceExpense, PaymentSource } from '#lib/expenses/expenses.ts'
import { paymentSources } from '#lib/expenses/expenses.ts'
import { readList, readOneOf } from '#lib/read.ts'
import { sayClosed } from '../kit/friendlyErrorMessage.ts'
import { invalidateFinanceSummaries } from '../kit/invalidateFinanceSummaries.ts'

/** Whatever changes with expenses, trips and runs. */
export const expenseTables: readonly TableName[] = [
  'ledgra_expenses',
  'ledgra_mileage_trips',
  'ledgra_reimbursement_runs',
  'ledgra_reimbursement_run_lines',
  'ledgra_approval_requests',
  'ledgra_journal_entries',
  'ledgra_journal_lines',
  'ledgra_audit_log',
]

/** Runs a change of expenses and has everything read again that it may have moved. */
export async function changeExpenses<T>(
  run: () => Promise<T>,
  success?: string | ((result: T) => string),
): Promise<T> {
  const result = await write({
    run: () => run().catch(sayClosed),
    changes: expenseTables,
    success,
    untilShown: true,
  })
  invalidateFinanceSummaries(queryClient)
  return result
}

/** Nobody reads further down a list than this; a search or a status brings the others up. */
export const listedExpenses = 500

const columns = `*, contact:ledgra_contacts (name),
  category:ledgra_accounts!ledgra_expenses_category_account_id_fkey (name), project:ledgra_projects (name)`

export interface ExpenseFilter {
  status: string
  search: string
  /** Only those of one person. */
  submittedBy?: string
  /** By one of an expense's fields; the latest first without. */
  sort?: Sort
}

/** Fields that stand on a record beside the expense. */
const beside: Record<string, string> = {
  contact_name: 'contact(name)',
  category_name: 'category(name)',
}

/** Anything but letters and figures would mean something of its own in a condition. */
const pattern = (text: string) => `"%${text.replace(/[\\%_]/g, '\\$&').replace(/[\\"]/g, '\\$&')}%"`

function fittingExpenses(
  companyId: string,
  { status, search, submittedBy, sort }: ExpenseFilter,
  contactIds: readonly string[],
) {
  let query = supabase.from('ledgra_expenses').select(columns).eq('company_id', companyId)
  if (status !== 'all') query = query.eq('status', status)
  if (submittedBy) query = query.eq('submitted_by', submittedBy)
  const text = search.trim()
  if (text) {
    const named = contactIds.length > 0 ? `,contact_id.in.(${contactIds.join()})` : ''
    query = query.or(`description.ilike.${pattern(text)},notes.ilike.${pattern(text)}${named}`)
  }
  if (sort) {
    query = query.order(beside[sort.column] ?? sort.column, {
      ascending: sort.direction === 'asc',
      nullsFirst: false,
    })
  }
  return query.order('date', { ascending: false }).order('id')
}

type Stored = NonNullable<Awaited<ReturnType<typeof fittingExpenses>>['data']>[number]

const readExpense = ({ contact, category, project, ...row }: Stored): FinanceExpense => ({
  ...row,
  payment_source: readOneOf<PaymentSource>(row.payment_source, paymentSources, 'company_card'),
  policy_violations: readList(
    row.policy_violations,
  ) as unknown as FinanceExpense['policy_violations'],
  contact_name: contact?.name ?? null,
  category_name: category?.name ?? null,
  project_name: project?.name ?? null,
})

const shownWith: TableName[] = [
  'ledgra_expenses',
  'ledgra_contacts',
  'ledgra_accounts',
  'ledgra_projects',
]

export const expenseList = (
  companyId: string | null,
  filter: ExpenseFilter,
  contactIds: readonly string[],
) =>
  tableQuery<FinanceExpense[]>({
    key: ['fiscora-expenses', companyId, filter, contactIds],
    tables: shownWith,
    enabled: companyId !== null,
    read: async (signal) =>
      (
        dataOf(
          await fittingExpenses(companyId!, filter, contactIds)
            .limit(listedExpenses)
            .abortSignal(signal),
        ) ?? []
      ).map(readExpense),
  })

/** Every expense that fits, however many there are: for a file. */
export const readEveryExpense = async (
  companyId: string,
  filter: ExpenseFilter,
  contactIds: readonly string[],
) =>
  (await readAll((from, to) => fittingExpenses(companyId, filter, contactIds).range(from, to))).map(
    readExpense,
  )

export const expenseOf = (id: string | undefined) =>
  tableQuery<FinanceExpense | null>({
    key: ['fiscora-expense', id ?? null],
    tables: shownWith,
    enabled: id !== undefined,
    read: async (signal) => {
      const found = dataOf(
        await supabase
          .from('ledgra_expenses')
          .select(columns)
          .eq('id', id!)
          .abortSignal(signal)
          .maybeSingle(),
      )
      return found && readExpense(found)
    },
  })

export const expenseGroups = (companyId: string | null) =>
  tableQuery<ExpenseGroup[]>({
    key: ['fiscora-expense-stats', companyId],
    tables: ['ledgra_expenses'],
    enabled: companyId !== null,
    read: () =>
      callDatabase('ledgra_expense_stats', {
        p_company_id: companyId!,
        p_month: `${localToday().slice(0, 7)}-01`,
      }),
  })

interface LikeThis {
  id?: string
  date: string
  amount: number
  currency: string
  description: string
  receipt_hash: string
}

/** Earlier expenses that look the same as this one. */
export const similarExpenses = (companyId: string, expense: LikeThis) =>
  callDatabase('ledgra_similar_expenses', {
    p_company_id: companyId,
    p_expense: expense as unknown as Json,
  })

/** When and with which run an expense was paid back. */
export const repaymentOf = (expenseId: string) =>
  tableQuery({
    key: ['fiscora-expense-repayment', expenseId],
    tables: ['ledgra_reimbursement_run_lines', 'ledgra_reimbursement_runs'],
    read: async (signal) =>
      dataOf(
        await supabase
          .from('ledgra_reimbursement_run_lines')
          .select(
            'reimbursed_at, run_id, run:ledgra_reimbursement_runs (run_number, status, payment_date)',
          )
          .eq('expense_id', expenseId)
          .eq('is_held', true)
          .abortSignal(signal)
          .maybeSingle(),
      ),
  })
