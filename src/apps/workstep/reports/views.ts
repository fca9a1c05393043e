/*
 * Offers the reports view at 'reports' and loads its code on demand.
 */
import type { FeatureView } from '#core/frame/featureViews.ts'

export default [
  { at: 'reports', load: () => import('./WorkstepReportsView.tsx') },
] satisfies FeatureView[]
