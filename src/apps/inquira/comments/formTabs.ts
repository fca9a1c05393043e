/*
 * Offers the Comments tab; its screen is imported once load runs.
 */
import type { FormTab } from '../form/allTabs.ts'

export const tabs: FormTab[] = [
  { key: 'comments', label: 'Comments', place: 7, load: () => import('./CommentsTab.tsx') },
]
