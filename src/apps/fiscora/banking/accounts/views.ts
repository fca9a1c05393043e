import type { FinanceSection } from '../../frame/FinanceSection.ts'

export default [
  {
    key: 'bank-accounts',
    tabs: [
      { key: 'accounts', label: 'Accounts', load: () => import('./BankAccountsPage.tsx') },
      { key: 'feeds', label: 'Feeds', load: () => import('../feeds/BankFeedsPage.tsx') },
    ],
  },
] satisfies FinanceSection[]
