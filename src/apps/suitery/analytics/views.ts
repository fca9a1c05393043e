/*
 * Registers the analytics screen, imported only once load is called.
 */
import type { FeatureView } from '#core/frame/featureViews.ts'

export default [
  { at: 'analytics', load: () => import('./OrgAnalytics.tsx') },
] satisfies FeatureView[]
