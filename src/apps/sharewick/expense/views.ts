import type { EquityView } from '../views.ts'

export default [
  { at: 'grants/expense', load: () => import('./StockCompExpenseView.tsx') },
  { at: 'integrations/fiscora', load: () => import('./FinancePostingsView.tsx') },
] satisfies EquityView[]
