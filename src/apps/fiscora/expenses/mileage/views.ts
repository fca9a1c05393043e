import type { FinanceSection } from '../../frame/FinanceSection.ts'

export default [
  {
    key: 'mileage',
    tabs: [
      { key: 'trips', label: 'Trips', load: () => import('./TripsPage.tsx') },
      { key: 'rates', label: 'Rates', load: () => import('./RatesPage.tsx') },
    ],
  },
] satisfies FinanceSection[]
