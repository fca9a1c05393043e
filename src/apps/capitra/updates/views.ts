import type { FeatureView } from '#core/frame/featureViews.ts'

export default [
  { at: 'updates/compose', load: () => import('./ComposeUpdate.tsx') },
  { at: 'updates/history', load: () => import('./UpdateHistory.tsx') },
  { at: 'updates/insights', load: () => import('./UpdateInsights.tsx') },
] satisfies FeatureView[]
