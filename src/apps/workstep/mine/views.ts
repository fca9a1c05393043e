/*
 * Offers the task view at "my-tasks", importing its code only when load is called.
 */
import type { FeatureView } from '#core/frame/featureViews.ts'

export default [
  { at: 'my-tasks', load: () => import('./WorkstepMyTasksView.tsx') },
] satisfies FeatureView[]
