/*
 * Registers the calendar view, its component loaded by dynamic import.
 */
import type { FeatureView } from '#core/frame/featureViews.ts'

export default [
  { at: 'calendar', load: () => import('./ContractCalendar.tsx') },
] satisfies FeatureView[]
