import type { FinanceSection } from '../../frame/FinanceSection.ts'

export default [
  {
    key: 'transactions',
    tabs: [
      { key: 'lines', label: 'Lines', load: () => import('./BankTransactionsPage.tsx') },
      {
        key: 'statements',
        label: 'Statements',
        load: () => import('../statements/StatementsPage.tsx'),
      },
    ],
  },
] satisfies FinanceSection[]
