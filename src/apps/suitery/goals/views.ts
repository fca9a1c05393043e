/*
 * Maps the paths of the goal views to their modules. Each one is imported only when its load
 * function is called, which keeps it out of the initial bundle.
 */
import type { FeatureView } from '#core/frame/featureViews.ts'

export default [
  { at: 'goals/list', load: () => import('./GoalList.tsx') },
  { at: 'goals/alignment', load: () => import('./GoalAlignment.tsx') },
  { at: 'goals/timeline', load: () => import('./GoalTimeline.tsx') },
  { at: 'goals/risks', load: () => import('./GoalRisks.tsx') },
  { at: 'goals/templates', load: () => import('./GoalTemplates.tsx') },
] satisfies FeatureView[]
