/*
 * Ties the address 'analytics' to its page, imported on demand.
 */
import type { FeatureView } from '#core/frame/featureViews.ts'

export default [
  { at: 'analytics', load: () => import('./JurivaAnalytics.tsx') },
] satisfies FeatureView[]
