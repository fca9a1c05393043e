/*
 * Offers the comparison at doc-compare, importing its code only on load.
 */
import type { FeatureView } from '#core/frame/featureViews.ts'

export default [
  { at: 'doc-compare', load: () => import('./CompareView.tsx') },
] satisfies FeatureView[]
