/*
 * Registers the renewals screen, whose code is imported when load is called.
 */
import type { FeatureView } from '#core/frame/featureViews.ts'

export default [
  { at: 'renewals', load: () => import('./RenewalTracker.tsx') },
] satisfies FeatureView[]
