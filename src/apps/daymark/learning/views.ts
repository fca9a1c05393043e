/*
 * Registers the view at 'learning'; its component module is imported only when `load` is called.
 */
import type { FeatureView } from '#core/frame/featureViews.ts'

export default [
  { at: 'learning', load: () => import('./LearningCenter.tsx') },
] satisfies FeatureView[]
