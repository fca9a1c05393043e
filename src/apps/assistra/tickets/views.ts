/*
 * Puts the ticket page at 'tickets' and imports it when asked.
 */
import type { FeatureView } from '#core/frame/featureViews.ts'

export default [{ at: 'tickets', load: () => import('./TicketsPage.tsx') }] satisfies FeatureView[]
