/*
 * Gives the frame the info center, imported when its view loads.
 */
import type { FeatureView } from '#core/frame/featureViews.ts'

export default [
  { at: 'info-center', load: () => import('./HeraldoInfoCenter.tsx') },
] satisfies FeatureView[]
