/*
 * Registers the workflows page, its code imported when `load` is called.
 */
import type { FeatureView } from '#core/frame/featureViews.ts'

export default [{ at: 'workflows', load: () => import('./Workflows.tsx') }] satisfies FeatureView[]
