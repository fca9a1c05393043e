import type { FinanceSection } from '../frame/FinanceSection.ts'

export default [
  {
    key: 'tax',
    tabs: [
      { key: 'returns', label: 'Returns', load: () => import('./TaxReturns.tsx') },
      { key: 'jurisdictions', label: 'Jurisdictions', load: () => import('./Jurisdictions.tsx') },
      { key: 'rules', label: 'Rules', load: () => import('./TaxRules.tsx') },
    ],
  },
] satisfies FinanceSection[]
