import type { FeatureView } from '#core/frame/featureViews.ts'

export default [
  ...['documents', 'starred', 'archive'].map((at) => ({
    at,
    load: () => import('./DocumentsView.tsx'),
  })),
] satisfies FeatureView[]
