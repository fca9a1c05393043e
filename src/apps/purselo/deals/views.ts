/*
 * Names the two deal views, each loaded by its own import.
 */
import type { FeatureView } from '#core/frame/featureViews.ts'

export default [
  { at: 'pipeline', load: () => import('./PipelineBoard.tsx') },
  { at: 'deals', load: () => import('./DealsList.tsx') },
] satisfies FeatureView[]
