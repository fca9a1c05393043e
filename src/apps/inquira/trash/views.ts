/*
 * Registers the screen at `trash`, loaded when it is asked for.
 */
import type { FeatureView } from '#core/frame/featureViews.ts'

export default [{ at: 'trash', load: () => import('./TrashView.tsx') }] satisfies FeatureView[]
