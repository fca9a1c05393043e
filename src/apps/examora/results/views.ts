/*
 * Maps each view name to a function that imports its component on call, so no screen is loaded
 * merely by reading this list.
 */
import type { FeatureView } from '#core/frame/featureViews.ts'

export default [
  { at: 'results', load: () => import('./ResultsDashboard.tsx') },
  { at: 'comparison', load: () => import('./CandidateComparison.tsx') },
  { at: 'scorecard', load: () => import('./CandidateScorecard.tsx') },
  { at: 'feedback', load: () => import('./CandidateFeedback.tsx') },
] satisfies FeatureView[]
