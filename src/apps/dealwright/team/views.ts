/*
 * Gives the place `team` its screen, imported only when `load` is called.
 */
import type { FeatureView } from '#core/frame/featureViews.ts'

export default [
  { at: 'team', load: () => import('./TeamCollaborationView.tsx') },
] satisfies FeatureView[]
