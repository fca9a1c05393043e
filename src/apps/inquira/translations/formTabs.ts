/*
 * Adds the languages tab to a form, loaded on demand.
 */
import type { FormTab } from '../form/allTabs.ts'

export const tabs: FormTab[] = [
  { key: 'languages', label: 'Languages', place: 4, load: () => import('./LanguagesTab.tsx') },
]
