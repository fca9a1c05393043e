import type { FeatureView } from '#core/frame/featureViews.ts'

export default [
  { at: 'document', load: () => import('./DocumentView.tsx') },
] satisfies FeatureView[]
