/*
 * Registers the boards view under "boards" and imports its code only when load is called.
 */
import type { FeatureView } from '#core/frame/featureViews.ts'

export default [{ at: 'boards', load: () => import('./BoardsView.tsx') }] satisfies FeatureView[]
