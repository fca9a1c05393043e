/*
 * Registers the plugins view, whose component is imported when load is called.
 */
import type { FeatureView } from '#core/frame/featureViews.ts'

export default [{ at: 'plugins', load: () => import('./Plugins.tsx') }] satisfies FeatureView[]
