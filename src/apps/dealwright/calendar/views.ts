/*
 * Ties two view addresses to their screens, each imported on demand.
 */
import type { FeatureView } from '#core/frame/featureViews.ts'

export default [
  { at: 'calendar', load: () => import('./DealCalendar.tsx') },
  { at: 'timeline', load: () => import('./DealTimeline.tsx') },
] satisfies FeatureView[]
