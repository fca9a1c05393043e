/*
 * Ties the address `projects` to its view, whose module is loaded only when `load` is called.
 */
import type { FeatureView } from '#core/frame/featureViews.ts'

export default [
  { at: 'projects', load: () => import('./ProjectsView.tsx') },
] satisfies FeatureView[]
