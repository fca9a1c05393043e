/*
 * Offers the system panel at `system`; its code loads on demand.
 */
import type { FeatureView } from '#core/frame/featureViews.ts'

export default [{ at: 'system', load: () => import('./SystemPanel.tsx') }] satisfies FeatureView[]
