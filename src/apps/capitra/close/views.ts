/*
 * Registers the closing overview under its path, loaded on demand.
 */
import type { FeatureView } from '#core/frame/featureViews.ts'

export default [
  { at: 'closing/overview', load: () => import('./ClosingOverview.tsx') },
] satisfies FeatureView[]
