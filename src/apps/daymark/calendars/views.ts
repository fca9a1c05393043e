/*
 * Offers the calendars screen and imports its code only on demand.
 */
import type { FeatureView } from '#core/frame/featureViews.ts'

export default [{ at: 'calendars', load: () => import('./Calendars.tsx') }] satisfies FeatureView[]
