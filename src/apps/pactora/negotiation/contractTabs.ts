/*
 * Adds the negotiation tab to a contract's page; its component is imported only when load is
 * called.
 */
import type { ContractTab } from '../contract/contractTabs.ts'

export default [
  {
    key: 'negotiation',
    label: 'Negotiation',
    place: 25,
    load: () => import('./NegotiationTab.tsx'),
  },
] satisfies ContractTab[]
