/*
 * Ties the name 'pipeline' to a board that is imported on demand.
 */
import type { FeatureView } from '#core/frame/featureViews.ts'

export default [
  { at: 'pipeline', load: () => import('./PipelineBoard.tsx') },
] satisfies FeatureView[]
