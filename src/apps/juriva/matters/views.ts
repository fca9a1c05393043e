/*
 * Registers the matters list, which is imported only when load is called.
 */
import type { FeatureView } from '#core/frame/featureViews.ts'

export default [
  { at: 'matters', load: () => import('./JurivaMatters.tsx') },
] satisfies FeatureView[]
