/*
 * Offers the portfolio view, whose code is imported when `load` runs.
 */
import type { FeatureView } from '#core/frame/featureViews.ts'

export default [{ at: 'portfolio', load: () => import('./Portfolio.tsx') }] satisfies FeatureView[]
