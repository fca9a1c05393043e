/*
 * Offers the Design tab; isFull leaves padding and scrolling to its screen.
 */
import type { FormTab } from '../form/allTabs.ts'

export const tabs: FormTab[] = [
  { key: 'design', label: 'Design', place: 2, isFull: true, load: () => import('./DesignTab.tsx') },
]
