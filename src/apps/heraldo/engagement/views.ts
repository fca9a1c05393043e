/*
 * Registers the engagement view, with a dynamic import as its loader.
 */
import type { FeatureView } from '#core/frame/featureViews.ts'

export default [
  { at: 'campaigns/engagement', load: () => import('./EngagementView.tsx') },
] satisfies FeatureView[]
