import { Landmark } from 'lucide-react'
import type { SuiteApp } from '#core/apps/suiteApps.ts'

export default {
  id: 'fiscora',
  title: 'Fiscora',
  description: 'Accounting, sales, banking and pay on one ledger',
  route: '/fiscora',
  paths: ['*'],
  icon: Landmark,
  color: '#15803d',
  category: 'Finance',
  keywords: [
    'accounting',
    'finance',
    'company',
    'invoices',
    'bills',
    'ledger',
    'books',
    'bank',
    'payroll',
    'salary',
    'expenses',
    'employees',
  ],
  opens: {
    guest: 'The books that they were given a role in',
    viewer: 'Reads the books, except pay',
    editor: 'Keeps the books, except pay',
    admin: 'All books, pay included',
  },
  load: () => import('./FiscoraApp.tsx'),
  links: {
    ledgra_journal_entries: () => import('./ledger/journal/EntryLink.tsx'),
    ledgra_fx_rates: () => import('./currencies/RatesLink.tsx'),
  },
} satisfies SuiteApp
