/*
 * Offers the claims page at 'expenses', imported when load is called.
 */
import type { FeatureView } from '#core/frame/featureViews.ts'

export default [
  { at: 'expenses', load: () => import('./ExpenseClaims.tsx') },
] satisfies FeatureView[]
