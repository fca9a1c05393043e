import type { Row } from '#core/data/client.ts'
import { supabase } from '#core/data/client.ts'
import { callDatabase } from '#core/data/functions.ts'
import { tableQuery } from '#core/data/queries.ts'
import { defineRecords } from '#core/data/records.ts'
import { write } from '#core/data/write.ts'
import { fetchAllPages } from '../kit/fetchAllPages.ts'
import { type Amounts, type Changes, cellKey, withChanges } from './budgetCells.ts'

export type Budget = Row<'ledgra_budgets'>

/** Those in use first, then the latest year. */
export const budgets = defineRecords({
  table: 'ledgra_budgets',
  key: 'fiscora-budget-variance-budgets',
  scope: 'company_id',
  order: [
    ['is_active', 'desc'],
    ['fiscal_year', 'desc'],
    ['name', 'asc'],
  ],
  messages: { added: 'Budget created', updated: 'Budget saved', removed: 'Budget deleted' },
  alsoChanges: ['ledgra_budget_lines', 'ledgra_audit_log'],
})

/** What is planned, by account and month. */
export const budgetAmounts = (budgetId: string) =>
  tableQuery<Amounts>({
    key: ['fiscora-budget-lines', budgetId],
    tables: ['ledgra_budget_lines'],
    read: async (signal) => {
      const lines = await fetchAllPages((from, to) =>
        supabase
          .from('ledgra_budget_lines')
          .select('account_id, period, amount')
          .eq('budget_id', budgetId)
          .order('id')
          .range(from, to)
          .abortSignal(signal),
      )
      return new Map(
        lines.map(({ account_id, period, amount }) => [cellKey(account_id, period), amount]),
      )
    },
  })

/** Writes only what was changed, so that two people can fill different rows. */
export const saveBudgetCells = (budgetId: string, changes: Changes): Promise<void> =>
  write({
    run: async () => {
      await callDatabase('ledgra_save_budget_cells', {
        p_budget_id: budgetId,
        p_cells: [...changes].map(([key, amount]) => {
          const [account_id = '', period] = key.split(':')
          return { account_id, period: Number(period), amount }
        }),
      })
    },
    changes: ['ledgra_budgets', 'ledgra_budget_lines'],
    success: 'Budget saved',
    failure: 'The budget was not saved',
    expect: {
      key: budgetAmounts(budgetId).queryKey,
      update: (cached) => withChanges((cached as Amounts | undefined) ?? new Map(), changes),
    },
  })
