/*
 * Adds the Logic tab, whose component is imported once `load` is called.
 */
import type { FormTab } from '../form/allTabs.ts'

export const tabs: FormTab[] = [
  { key: 'logic', label: 'Logic', place: 3, load: () => import('./LogicTab.tsx') },
]
