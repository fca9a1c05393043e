import type { FeatureView } from '#core/frame/featureViews.ts'

export default [{ at: 'team', load: () => import('./TeamPage.tsx') }] satisfies FeatureView[]
