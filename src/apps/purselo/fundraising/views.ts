/*
 * Ties the place `fundraising` to its view, which is imported when `load` is called.
 */
import type { FeatureView } from '#core/frame/featureViews.ts'

/**
 * `satisfies` checks the entries while keeping their exact type.
 */
export default [
  { at: 'fundraising', load: () => import('./LpFundraising.tsx') },
] satisfies FeatureView[]
