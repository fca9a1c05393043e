/*
 * Offers the organisation chart as `chart`, loading its component on demand.
 */
import type { FeatureView } from '#core/frame/featureViews.ts'

export default [{ at: 'chart', load: () => import('./OrgChart.tsx') }] satisfies FeatureView[]
