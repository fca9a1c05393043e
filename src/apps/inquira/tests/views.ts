/*
 * Registers the screen at `tests`, loaded when it is asked for.
 */
import type { FeatureView } from '#core/frame/featureViews.ts'

export default [{ at: 'tests', load: () => import('./TestsView.tsx') }] satisfies FeatureView[]
