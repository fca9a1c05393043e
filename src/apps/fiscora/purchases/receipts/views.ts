import type { FinanceSection } from '../../frame/FinanceSection.ts'

export default [
  { key: 'goods-receipts', load: () => import('./GoodsReceiptsPage.tsx') },
] satisfies FinanceSection[]
