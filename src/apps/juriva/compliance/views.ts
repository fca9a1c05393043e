/*
 * Offers the compliance check at compliance, importing its code only on load.
 */
import type { FeatureView } from '#core/frame/featureViews.ts'

export default [
  { at: 'compliance', load: () => import('./JurivaCompliance.tsx') },
] satisfies FeatureView[]
