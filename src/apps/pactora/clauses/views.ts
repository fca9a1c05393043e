/*
 * Offers the clause library at 'clauses', imported when load is called.
 */
import type { FeatureView } from '#core/frame/featureViews.ts'

export default [
  { at: 'clauses', load: () => import('./ClauseLibrary.tsx') },
] satisfies FeatureView[]
