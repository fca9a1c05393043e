/*
 * Ties the obligations place to a view loaded when load runs.
 */
import type { FeatureView } from '#core/frame/featureViews.ts'

export default [
  { at: 'obligations', load: () => import('./ObligationsView.tsx') },
] satisfies FeatureView[]
