/*
 * Registers the contract's approvals tab, whose component is imported on demand.
 */
import type { ContractTab } from '../contract/contractTabs.ts'

export default [
  { key: 'approvals', label: 'Approvals', place: 30, load: () => import('./ApprovalsTab.tsx') },
] satisfies ContractTab[]
