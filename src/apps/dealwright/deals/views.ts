/*
 * Names the place where the deal table appears and loads it on demand.
 */
import type { FeatureView } from '#core/frame/featureViews.ts'

export default [{ at: 'deals', load: () => import('./DealTable.tsx') }] satisfies FeatureView[]
