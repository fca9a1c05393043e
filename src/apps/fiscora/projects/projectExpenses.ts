import { useQuery } from '@tanstack/react-query'
import { supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { callDatabase } from '#core/data/functions.ts'
import { tableQuery } from '#core/data/queries.ts'
import { readAll } from '#core/data/readAll.ts'
import { write } from '#core/data/write.ts'
import { useCompanyContext } from '../frame/FinanceAppState.tsx'

const linkedTo = (projectId: string) =>
  tableQuery({
    key: ['fiscora-project-expenses', projectId],
    tables: ['ledgra_expenses'],
    read: (signal) =>
      readAll((from, to) =>
        supabase
          .from('ledgra_expenses')
          .select('id, date, description, amount, currency, status, is_billable, contact_id')
          .eq('project_id', projectId)
          .order('date', { ascending: false })
          .order('id')
          .range(from, to)
          .abortSignal(signal),
      ),
  })

const withoutProject = (companyId: string | null) =>
  tableQuery({
    key: ['fiscora-unlinked-expenses', companyId],
    tables: ['ledgra_expenses'],
    enabled: companyId !== null,
    read: async (signal) =>
      dataOf(
        await supabase
          .from('ledgra_expenses')
          .select('id, date, description, amount, currency')
          .eq('company_id', companyId!)
          .is('project_id', null)
          .order('date', { ascending: false })
          .order('id')
          .limit(100)
          .abortSignal(signal),
      ) ?? [],
  })

const link = (expenseId: string, projectId: string | null, success: string) =>
  write({
    run: () =>
      callDatabase('ledgra_link_expense', {
        p_expense_id: expenseId,
        ...(projectId && { p_project_id: projectId }),
      }),
    changes: ['ledgra_expenses'],
    success,
  })

export function useProjectExpenses(projectId: string) {
  const { companyId } = useCompanyContext()
  const query = useQuery(linkedTo(projectId))
  const others = useQuery(withoutProject(companyId))
  return {
    query,
    linkedExpenses: query.data ?? [],
    unlinkedExpenses: others.data ?? [],
    isLoading: query.isLoading || others.isLoading,
    linkExpense: (expense: { expenseId: string; projectId: string }) =>
      link(expense.expenseId, expense.projectId, 'Expense linked to project'),
    unlinkExpense: (expenseId: string) => link(expenseId, null, 'Expense unlinked'),
  }
}
