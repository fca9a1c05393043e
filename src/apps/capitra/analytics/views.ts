/*
 * Registers the funnel view at its path, fetched only when opened.
 */
import type { FeatureView } from '#core/frame/featureViews.ts'

export default [
  { at: 'analytics/funnel', load: () => import('./FunnelAnalytics.tsx') },
] satisfies FeatureView[]
