import { useQuery } from '@tanstack/react-query'
import { useMemo } from 'react'
import { type Row, supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { callDatabase } from '#core/data/functions.ts'
import { inParts } from '#core/data/inParts.ts'
import { useLiveRows } from '#core/data/liveRows.ts'
import { tableQuery } from '#core/data/queries.ts'
import { readAll } from '#core/data/readAll.ts'
import { useAuth } from '#core/session/AuthProvider.tsx'
import type { Json } from '#lib/database.generated.ts'
import type { Day } from '#lib/day.ts'
import { type ReimbursableExpense, validateReimbursementRun } from '#lib/expenses/reimbursements.ts'
import { roundTo, toNumber } from '#lib/number.ts'
import { readObject } from '#lib/read.ts'
import { plural } from '#lib/text.ts'
import { useCompanyContext } from '../../frame/FinanceAppState.tsx'
import { financeToast } from '../../kit/financeToast.ts'
import { changeExpenses } from '../expenseRecords.ts'

export type ReimbursementRun = Row<'ledgra_reimbursement_runs'>

export const payoutMethods = [
  { value: 'bank_transfer', label: 'Bank transfer' },
  { value: 'cheque', label: 'Cheque' },
  { value: 'cash', label: 'Cash' },
]
export const methodLabel = (method: string): string =>
  payoutMethods.find(({ value }) => value === method)?.label ?? method

const runList = (companyId: string | null) =>
  tableQuery({
    key: ['fiscora-reimbursement-runs', companyId],
    tables: ['ledgra_reimbursement_runs'],
    enabled: companyId !== null,
    read: () =>
      readAll((from, to) =>
        supabase
          .from('ledgra_reimbursement_runs')
          .select()
          .eq('company_id', companyId!)
          .order('payment_date', { ascending: false })
          .order('created_at', { ascending: false })
          .order('id')
          .range(from, to),
      ),
  })

const readLines = (runId: string) =>
  readAll((from, to) =>
    supabase
      .from('ledgra_reimbursement_run_lines')
      .select('*, expense:ledgra_expenses!inner (description, date, amount, currency)')
      .eq('run_id', runId)
      .order('created_at')
      .order('id')
      .range(from, to),
  )

/** The lines of a run, each with its expense and whom it is paid to. */
export async function fetchRunLines(runId: string) {
  const lines = await readLines(runId)
  const ids = [...new Set(lines.flatMap(({ employee_user_id: id }) => id ?? []))]
  const profiles = await inParts(ids, (some) =>
    supabase.from('profiles').select('user_id, display_name, email').in('user_id', some),
  )
  const people = new Map(profiles.map((profile) => [profile.user_id, profile]))
  return lines.map(({ expense, ...line }) => {
    const person = people.get(line.employee_user_id ?? '')
    return {
      ...line,
      expense_description: expense.description,
      expense_date: expense.date,
      expense_amount: toNumber(expense.amount),
      expense_currency: expense.currency,
      employee_name: person?.display_name || person?.email || null,
      employee_email: person?.email ?? null,
    }
  })
}
export type ReimbursementRunLine = Awaited<ReturnType<typeof fetchRunLines>>[number]

export const wholeRun = (runId: string | undefined) =>
  tableQuery({
    key: ['fiscora-reimbursement-run', runId ?? null],
    tables: [
      'ledgra_reimbursement_runs',
      'ledgra_reimbursement_run_lines',
      'ledgra_expenses',
      'ledgra_bank_accounts',
    ],
    enabled: runId !== undefined,
    read: async (signal) => {
      const [run, lines] = await Promise.all([
        supabase
          .from('ledgra_reimbursement_runs')
          .select('*, bank:ledgra_bank_accounts (account_name, account_id)')
          .eq('id', runId!)
          .abortSignal(signal)
          .maybeSingle(),
        fetchRunLines(runId!),
      ])
      const found = dataOf(run)
      return found && { ...found, lines }
    },
  })
export type WholeRun = NonNullable<
  Awaited<ReturnType<NonNullable<ReturnType<typeof wholeRun>['queryFn']>>>
>

/** What is approved and owed to someone, and in no run yet but the given one. */
export const owedExpenses = (companyId: string | null, runId?: string) =>
  tableQuery({
    key: ['fiscora-owed-expenses', companyId, runId ?? null],
    tables: ['ledgra_expenses', 'ledgra_reimbursement_run_lines'],
    enabled: companyId !== null,
    read: async () => {
      const rows = await readAll((from, to) =>
        supabase
          .from('ledgra_expenses')
          .select(
            `id, date, description, amount, currency, status, payment_source, submitted_by,
            lines:ledgra_reimbursement_run_lines (run_id, is_held)`,
          )
          .eq('company_id', companyId!)
          .eq('status', 'approved')
          .eq('payment_source', 'personal_card')
          .order('date')
          .order('id')
          .range(from, to),
      )
      return rows.filter(({ lines }) =>
        lines.every(({ run_id, is_held }) => !is_held || run_id === runId),
      )
    },
  })

interface RunHeader {
  id?: string
  payment_date: string | null
  bank_account_id: string | null
  currency: string
  exchange_rate?: number | null
  payment_method: string
  notes?: string | null
}

interface NewRun {
  header: RunHeader
  lines: readonly { expense_id: string; employee_user_id: string | null; amount: number }[]
  expenses: readonly ReimbursableExpense[]
}

export const setStatus = ({ id, status, date }: { id: string; status: string; date?: Day }) =>
  changeExpenses(
    () =>
      callDatabase('ledgra_move_reimbursement_run', {
        p_id: id,
        p_status: status,
        ...(date && { p_date: date }),
      }),
    (run) => (run.status === status ? `Run is ${status}` : 'Decision recorded'),
  )

/** Pays what is open in a run. Its file and its books say the same. */
export async function processRun(id: string, bankAccountId?: string) {
  const answer = readObject(
    await changeExpenses(() =>
      callDatabase('ledgra_process_reimbursement_run', {
        p_id: id,
        ...(bankAccountId && { p_bank_account_id: bankAccountId }),
      }),
    ),
  )
  const [succeeded, failed] = [toNumber(answer.succeeded), toNumber(answer.failed)]
  if (failed === 0) financeToast.success(`Reimbursed ${plural(succeeded, 'expense')}`)
  else financeToast.warn(`Reimbursed ${succeeded}, ${failed} failed — retry or fix and re-run`)
  return { succeeded, failed }
}

export const deleteRun = (id: string) =>
  changeExpenses(
    () => callDatabase('ledgra_delete_reimbursement_run', { p_id: id }),
    'Reimbursement run deleted',
  )

/** Notes that the bank was told of these lines. */
export const markExported = (id: string, lineIds: string[]) =>
  changeExpenses(() =>
    callDatabase('ledgra_note_reimbursement_exported', { p_id: id, p_line_ids: lineIds }),
  )

export const removeRunLine = (id: string) =>
  changeExpenses(
    () => callDatabase('ledgra_remove_run_line', { p_line_id: id }),
    'Taken out of the run',
  )

const live = ['ledgra_reimbursement_runs'] as const

/** The company's runs, and everything that is done with them. */
export function useReimbursementRuns() {
  const { companyId } = useCompanyContext()
  const { user } = useAuth()
  const query = useQuery(runList(companyId))
  useLiveRows(live, 'company_id', companyId)

  const stats = useMemo(() => {
    const runs = query.data ?? []
    const count = (status: string) => runs.filter((run) => run.status === status).length
    return {
      total: runs.length,
      draft: count('draft'),
      approved: count('approved'),
      processed: count('processed'),
      failed: count('partially_failed'),
      totalProcessed: runs
        .filter(({ status }) => status === 'processed')
        .reduce((sum, run) => roundTo(sum + run.total_amount, 3), 0),
    }
  }, [query.data])

  /** Gathers expenses in a new run, or anew in a draft. */
  const createRun = ({ header, lines, expenses }: NewRun) => {
    if (!companyId || !user) throw new Error('Missing context')
    const [issue] = validateReimbursementRun({ header, lines, expenses })
    if (issue) throw new Error(issue.message)
    return changeExpenses(
      () =>
        callDatabase('ledgra_save_reimbursement_run', {
          p_company_id: companyId,
          p_run: header as unknown as Json,
          p_expense_ids: lines.map(({ expense_id }) => expense_id),
        }),
      header.id ? 'Reimbursement run saved' : 'Reimbursement run created',
    )
  }
  return {
    runs: query.data ?? [],
    query,
    isLoading: query.isLoading,
    stats,
    fetchRunLines,
    createRun,
    setStatus,
    processRun,
    deleteRun,
    markExported,
  }
}
