/*
 * Offers the bookings screen and imports its code only on demand.
 */
import type { FeatureView } from '#core/frame/featureViews.ts'

export default [{ at: 'bookings', load: () => import('./Bookings.tsx') }] satisfies FeatureView[]
