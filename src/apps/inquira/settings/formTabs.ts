/*
 * Registers the Settings tab, whose code loads on demand.
 */
import type { FormTab } from '../form/allTabs.ts'

export const tabs: FormTab[] = [
  { key: 'settings', label: 'Settings', place: 5, load: () => import('./SettingsTab.tsx') },
]
