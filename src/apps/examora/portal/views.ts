/*
 * Ties each portal's path to its page, whose module is imported only when load is called.
 */
import type { FeatureView } from '#core/frame/featureViews.ts'

export default [
  { at: 'test-portal', load: () => import('./TestTakingPortal.tsx') },
  { at: 'candidate-portal', load: () => import('./CandidatePortal.tsx') },
  { at: 'public-portal', load: () => import('./PublicQuizPortal.tsx') },
] satisfies FeatureView[]
