/*
 * Builds the ordered list of tabs for one matter's page. Each entry pairs a key and a label with
 * an import function, and the exported list swaps that function for a Screen made by lazyView.
 */
import type { ComponentType } from 'react'
import { lazyView } from '#core/ui/lazyView.ts'
import type { Matter } from '../records/matters.ts'

export interface MatterTabProps {
  matter: Matter
}

interface MatterTab {
  key: string
  label: string
  /**
   * The imported module must have a default export that takes MatterTabProps, so each tab gets the
   * whole matter as a prop.
   */
  load: () => Promise<{ default: ComponentType<MatterTabProps> }>
}

const tabs: MatterTab[] = [
  { key: 'overview', label: 'Overview', load: () => import('./OverviewTab.tsx') },
  { key: 'dates', label: 'Dates', load: () => import('./DatesTab.tsx') },
  { key: 'documents', label: 'Documents', load: () => import('./DocumentsTab.tsx') },
  { key: 'hours', label: 'Hours', load: () => import('./HoursTab.tsx') },
  { key: 'messages', label: 'Messages', load: () => import('./MessagesTab.tsx') },
  { key: 'client', label: 'Client', load: () => import('./ClientTab.tsx') },
  { key: 'notes', label: 'Notes', load: () => import('./NotesTab.tsx') },
  { key: 'log', label: 'Log', load: () => import('./LogTab.tsx') },
]

/** The parts of a matter's file, in their order. */
export const matterTabs = tabs.map(({ load, ...tab }) => ({ ...tab, Screen: lazyView(load) }))
