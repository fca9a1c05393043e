/*
 * Maps the dashboard's paths to their views, each imported only when its `load` is called.
 */
import type { FeatureView } from '#core/frame/featureViews.ts'

export default [
  { at: 'dashboard/today', load: () => import('./Today.tsx') },
  { at: 'dashboard/command', load: () => import('./RoundCommandCenter.tsx') },
  { at: 'dashboard/timeline', load: () => import('./RoundTimeline.tsx') },
] satisfies FeatureView[]
