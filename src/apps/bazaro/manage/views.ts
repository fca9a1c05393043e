/*
 * Registers the screen shown at 'manage', with its code imported only when load runs.
 */
import type { FeatureView } from '#core/frame/featureViews.ts'

export default [{ at: 'manage', load: () => import('./ManageAddIns.tsx') }] satisfies FeatureView[]
