/*
 * Ties the citations page to 'citations'; its component is imported when load is called.
 */
import type { FeatureView } from '#core/frame/featureViews.ts'

export default [
  { at: 'citations', load: () => import('./JurivaCitations.tsx') },
] satisfies FeatureView[]
