/*
 * Describes the tab for editing questions; its component is imported only when load is called.
 */
import type { FormTab } from '../form/allTabs.ts'

export const tabs: FormTab[] = [
  { key: 'edit', label: 'Questions', place: 1, isFull: true, load: () => import('./EditTab.tsx') },
]
