/*
 * Registers the health view under `health`, loading its code on demand.
 */
import type { FeatureView } from '#core/frame/featureViews.ts'

export default [{ at: 'health', load: () => import('./HealthView.tsx') }] satisfies FeatureView[]
