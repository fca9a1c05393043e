/*
 * Ties the calendar page to 'calendar'; its component is imported when load is called.
 */
import type { FeatureView } from '#core/frame/featureViews.ts'

export default [
  { at: 'calendar', load: () => import('./JurivaCalendar.tsx') },
] satisfies FeatureView[]
