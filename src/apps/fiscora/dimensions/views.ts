import type { FinanceSection } from '../frame/FinanceSection.ts'

export default [
  { key: 'dimensions', ownsTitle: true, load: () => import('./DimensionsPage.tsx') },
] satisfies FinanceSection[]
