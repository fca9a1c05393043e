/*
 * Registers the matter-detail screen, which is imported only when load is called.
 */
import type { FeatureView } from '#core/frame/featureViews.ts'

export default [
  { at: 'matter-detail', load: () => import('./JurivaMatterDetail.tsx') },
] satisfies FeatureView[]
