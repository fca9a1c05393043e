/*
 * Registers the overview, loaded when it is opened.
 */
import type { FeatureView } from '#core/frame/featureViews.ts'

export default [{ at: 'overview', load: () => import('./Overview.tsx') }] satisfies FeatureView[]
