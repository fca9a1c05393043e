/*
 * Registers the open rounds view under negotiation, imported only when load is called.
 */
import type { FeatureView } from '#core/frame/featureViews.ts'

export default [
  { at: 'negotiation', load: () => import('./OpenRounds.tsx') },
] satisfies FeatureView[]
