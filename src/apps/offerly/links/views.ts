/*
 * Registers the links table, whose code loads on demand.
 */
import type { FeatureView } from '#core/frame/featureViews.ts'

export default [{ at: 'links', load: () => import('./Links.tsx') }] satisfies FeatureView[]
