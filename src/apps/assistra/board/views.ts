/*
 * Registers the ticket board under 'board', loaded on demand.
 */
import type { FeatureView } from '#core/frame/featureViews.ts'

export default [{ at: 'board', load: () => import('./TicketBoard.tsx') }] satisfies FeatureView[]
