/*
 * Adds the obligations tab to a contract's page; its component is imported only when load is
 * called.
 */
import type { ContractTab } from '../contract/contractTabs.ts'

export default [
  {
    key: 'obligations',
    label: 'Obligations',
    place: 40,
    load: () => import('./ObligationsTab.tsx'),
  },
] satisfies ContractTab[]
