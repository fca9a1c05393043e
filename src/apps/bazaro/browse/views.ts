/*
 * Puts the marketplace at 'browse' and imports it when asked.
 */
import type { FeatureView } from '#core/frame/featureViews.ts'

export default [{ at: 'browse', load: () => import('./Marketplace.tsx') }] satisfies FeatureView[]
