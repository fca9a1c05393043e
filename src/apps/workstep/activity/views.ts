/*
 * Offers the workspace's activity at `activity`; its code loads on demand.
 */
import type { FeatureView } from '#core/frame/featureViews.ts'

export default [
  { at: 'activity', load: () => import('./WorkspaceActivity.tsx') },
] satisfies FeatureView[]
