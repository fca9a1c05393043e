import type { FeatureView } from '#core/frame/featureViews.ts'

export default [{ at: 'forms', load: () => import('./FormsView.tsx') }] satisfies FeatureView[]
