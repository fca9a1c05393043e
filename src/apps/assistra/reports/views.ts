/*
 * Ties two addresses to report pages whose code loads on demand.
 */
import type { FeatureView } from '#core/frame/featureViews.ts'

export default [
  { at: 'reports', load: () => import('./ReportsPage.tsx') },
  { at: 'satisfaction', load: () => import('./SatisfactionPage.tsx') },
] satisfies FeatureView[]
