/*
 * Lists the dashboard view, whose module is imported only when load is called.
 */
import type { FeatureView } from '#core/frame/featureViews.ts'

export default [{ at: 'dashboard', load: () => import('./Dashboard.tsx') }] satisfies FeatureView[]
