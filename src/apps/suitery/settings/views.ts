/*
 * Registers the settings view, whose module is imported only when load is called.
 */
import type { FeatureView } from '#core/frame/featureViews.ts'

export default [{ at: 'settings', load: () => import('./OrgSettings.tsx') }] satisfies FeatureView[]
