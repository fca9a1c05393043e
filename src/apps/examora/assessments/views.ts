/*
 * Ties two addresses to their views, each imported only when its `load` is called.
 */
import type { FeatureView } from '#core/frame/featureViews.ts'

export default [
  { at: 'assessments', load: () => import('./AssessmentList.tsx') },
  { at: 'assessment-builder', load: () => import('./AssessmentBuilder.tsx') },
] satisfies FeatureView[]
