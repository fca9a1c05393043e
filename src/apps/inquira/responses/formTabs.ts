/*
 * Registers the full-size Answers tab, whose code loads on demand.
 */
import type { FormTab } from '../form/allTabs.ts'

export const tabs: FormTab[] = [
  {
    key: 'responses',
    label: 'Answers',
    place: 6,
    isFull: true,
    load: () => import('./AnswersTab.tsx'),
  },
]
