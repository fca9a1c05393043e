/*
 * Puts the members view at `members`, imported once `load` is called.
 */
import type { FeatureView } from '#core/frame/featureViews.ts'

export default [{ at: 'members', load: () => import('./MembersView.tsx') }] satisfies FeatureView[]
