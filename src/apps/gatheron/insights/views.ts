/*
 * Lists the insights view, whose module is imported only when load is called.
 */
import type { FeatureView } from '#core/frame/featureViews.ts'

export default [{ at: 'insights', load: () => import('./Insights.tsx') }] satisfies FeatureView[]
