/*
 * Each view's module is imported only when its load is called.
 */
import type { FeatureView } from '#core/frame/featureViews.ts'

export default [
  { at: 'companies', load: () => import('./Companies.tsx') },
  { at: 'people', load: () => import('./People.tsx') },
] satisfies FeatureView[]
