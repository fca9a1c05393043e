/*
 * Offers the events view, loading its code on demand.
 */
import type { FeatureView } from '#core/frame/featureViews.ts'

export default [{ at: 'events', load: () => import('./Events.tsx') }] satisfies FeatureView[]
