/*
 * Offers the presentations view at 'decks', its code imported on demand.
 */
import type { FeatureView } from '#core/frame/featureViews.ts'

export default [{ at: 'decks', load: () => import('./DecksView.tsx') }] satisfies FeatureView[]
