/*
 * Registers the counterparties view, whose code loads on demand.
 */
import type { FeatureView } from '#core/frame/featureViews.ts'

export default [
  { at: 'counterparties', load: () => import('./Counterparties.tsx') },
] satisfies FeatureView[]
