import type { FinanceSection } from '../../frame/FinanceSection.ts'

export default [
  { key: 'vendor-credits', load: () => import('./VendorCreditsPage.tsx') },
] satisfies FinanceSection[]
