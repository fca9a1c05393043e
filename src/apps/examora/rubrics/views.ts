/*
 * Registers the rubric screen, imported when its load function is called.
 */
import type { FeatureView } from '#core/frame/featureViews.ts'

export default [
  { at: 'rubrics', load: () => import('./GradingRubrics.tsx') },
] satisfies FeatureView[]
