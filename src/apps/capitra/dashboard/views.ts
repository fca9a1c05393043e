import type { FeatureView } from '#core/frame/featureViews.ts'

export default [
  { at: 'dashboard/today', load: () => import('./Today.tsx') },
] satisfies FeatureView[]
