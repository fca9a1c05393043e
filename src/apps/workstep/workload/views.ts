import type { FeatureView } from '#core/frame/featureViews.ts'

export default [
  { at: 'workload', load: () => import('./WorkstepWorkloadView.tsx') },
] satisfies FeatureView[]
