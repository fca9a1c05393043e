import type { FinanceSection } from '../../frame/FinanceSection.ts'

export default [
  {
    key: 'pay-runs',
    tabs: [
      { key: 'runs', label: 'Pay runs', load: () => import('./PayRunsPage.tsx') },
      { key: 'filings', label: 'Filings', load: () => import('../filings/FilingsPage.tsx') },
      { key: 'year-end', label: 'Year end', load: () => import('../filings/YearEndPage.tsx') },
      {
        key: 'tax-tables',
        label: 'Tax tables',
        load: () => import('../filings/TaxTablesPage.tsx'),
      },
    ],
  },
] satisfies FinanceSection[]
