import { BookText, ListTree, ScrollText } from 'lucide-react'
import type { Report } from '../Report.ts'

export default [
  {
    key: 'general-ledger',
    label: 'General Ledger',
    description: 'Every account that moved, with all its lines.',
    group: 'Ledger',
    icon: BookText,
    load: () => import('./GeneralLedgerReport.tsx'),
  },
  {
    key: 'account-transactions',
    label: 'Account Transactions',
    description: 'The lines of one account, and what each came from.',
    group: 'Ledger',
    icon: ScrollText,
    load: () => import('./AccountTransactionsReport.tsx'),
  },
  {
    key: 'account-balances',
    label: 'Account Balances',
    description: 'What every account holds, added up along the chart.',
    group: 'Ledger',
    icon: ListTree,
    load: () => import('./AccountBalancesReport.tsx'),
  },
] satisfies Report[]
