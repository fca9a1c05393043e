/*
 * Registers the storage view, whose component is imported when load is called.
 */
import type { FeatureView } from '#core/frame/featureViews.ts'

export default [{ at: 'storage', load: () => import('./StoragePanel.tsx') }] satisfies FeatureView[]
