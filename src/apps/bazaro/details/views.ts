/*
 * Registers the screen shown at 'item', with its code imported only when load runs.
 */
import type { FeatureView } from '#core/frame/featureViews.ts'

export default [{ at: 'item', load: () => import('./ItemPage.tsx') }] satisfies FeatureView[]
