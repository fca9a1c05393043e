/*
 * Declares the concordance screen, whose code is imported only on `load`.
 */
import type { FeatureView } from '#core/frame/featureViews.ts'

export default [
  { at: 'concordance', load: () => import('./ConcordanceView.tsx') },
] satisfies FeatureView[]
