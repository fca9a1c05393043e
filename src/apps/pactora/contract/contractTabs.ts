import type { ComponentType } from 'react'
import { lazyView } from '#core/ui/lazyView.ts'
import type { Contract } from '../records/contracts.ts'

export interface ContractTabProps {
  contract: Contract
  /** What follows the tab in the address. */
  detail: string
}

/**
 * A part of the app that shows in each contract as well. Its folder lists it in `contractTabs.ts`:
 * `export default [{ key: 'approvals', label: 'Approvals', place: 30, load: () => import('./ApprovalsTab.tsx') }]`.
 */
export interface ContractTab {
  key: string
  label: string
  /** Those with less stand first. */
  place: number
  /** Fills the height and scrolls by itself. */
  isFull?: boolean
  load: () => Promise<{ default: ComponentType<ContractTabProps> }>
}

const own: ContractTab[] = [
  { key: 'overview', label: 'Overview', place: 10, load: () => import('./OverviewTab.tsx') },
  { key: 'text', label: 'Text', place: 20, isFull: true, load: () => import('./TextTab.tsx') },
  { key: 'log', label: 'Log', place: 90, load: () => import('./LogTab.tsx') },
]

export const contractTabs = [
  ...own,
  ...Object.values(
    import.meta.glob<ContractTab[]>('../*/contractTabs.ts', { eager: true, import: 'default' }),
  )
    .filter(Array.isArray)
    .flat(),
]
  .sort((a, b) => a.place - b.place)
  .map(({ load, ...tab }) => ({ ...tab, Screen: lazyView(load) }))
