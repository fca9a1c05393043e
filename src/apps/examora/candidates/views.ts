/*
 * Ties places to views, whose code is imported when load is called.
 */
import type { FeatureView } from '#core/frame/featureViews.ts'

export default [
  { at: 'candidates', load: () => import('./CandidateManagement.tsx') },
  { at: 'pipeline', load: () => import('./CandidatePipeline.tsx') },
] satisfies FeatureView[]
