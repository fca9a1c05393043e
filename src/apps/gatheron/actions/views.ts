/*
 * Lists the action items view, whose module is imported only when load is called.
 */
import type { FeatureView } from '#core/frame/featureViews.ts'

export default [
  { at: 'action-items', load: () => import('./ActionItems.tsx') },
] satisfies FeatureView[]
