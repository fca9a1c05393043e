import type { FeatureView } from '#core/frame/featureViews.ts'

export default [
  { at: 'activities', load: () => import('./Activities.tsx') },
] satisfies FeatureView[]
