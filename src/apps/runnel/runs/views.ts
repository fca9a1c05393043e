/*
 * Offers the list of runs at "runs", imported when load is called.
 */
import type { FeatureView } from '#core/frame/featureViews.ts'

export default [{ at: 'runs', load: () => import('./RunList.tsx') }] satisfies FeatureView[]
