/*
 * Registers the schedule view under `schedule`, importing its component on demand.
 */
import type { FeatureView } from '#core/frame/featureViews.ts'

export default [{ at: 'schedule', load: () => import('./Schedule.tsx') }] satisfies FeatureView[]
