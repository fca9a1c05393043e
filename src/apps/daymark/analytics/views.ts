import type { FeatureView } from '#core/frame/featureViews.ts'

export default [{ at: 'analytics', load: () => import('./Analytics.tsx') }] satisfies FeatureView[]
