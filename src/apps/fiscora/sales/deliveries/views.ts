import type { FinanceSection } from '../../frame/FinanceSection.ts'

export default [
  { key: 'delivery-notes', load: () => import('./DeliveryNotesPage.tsx') },
] satisfies FinanceSection[]
