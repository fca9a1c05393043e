/*
 * Registers the app order view, whose code loads on demand.
 */
import type { FeatureView } from '#core/frame/featureViews.ts'

export default [{ at: 'apps', load: () => import('./AppOrder.tsx') }] satisfies FeatureView[]
