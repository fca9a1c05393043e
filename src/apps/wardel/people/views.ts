/*
 * Registers the users view, whose component is imported when load is called.
 */
import type { FeatureView } from '#core/frame/featureViews.ts'

export default [{ at: 'users', load: () => import('./PeopleList.tsx') }] satisfies FeatureView[]
