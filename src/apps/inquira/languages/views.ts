import type { FeatureView } from '#core/frame/featureViews.ts'

export default [
  { at: 'languages', load: () => import('./LanguagesView.tsx') },
] satisfies FeatureView[]
