/*
 * Registers the setup page, whose code loads on demand.
 */
import type { FeatureView } from '#core/frame/featureViews.ts'

export default [{ at: 'setup', load: () => import('./WaysIn.tsx') }] satisfies FeatureView[]
