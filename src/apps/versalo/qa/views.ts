/*
 * Offers the view `qa-checks`, whose code loads only when `load` is called.
 */
import type { FeatureView } from '#core/frame/featureViews.ts'

export default [
  { at: 'qa-checks', load: () => import('./QaChecksView.tsx') },
] satisfies FeatureView[]
