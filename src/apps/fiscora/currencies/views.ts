import type { FinanceSection } from '../frame/FinanceSection.ts'

export default [
  {
    key: 'currencies',
    tabs: [
      { key: 'revaluations', label: 'Revaluations', load: () => import('./Revaluations.tsx') },
      { key: 'rates', label: 'Exchange rates', load: () => import('./ExchangeRates.tsx') },
    ],
  },
] satisfies FinanceSection[]
