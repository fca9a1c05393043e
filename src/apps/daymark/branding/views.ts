/*
 * Offers the branding screen and imports its code only on demand.
 */
import type { FeatureView } from '#core/frame/featureViews.ts'

export default [{ at: 'branding', load: () => import('./Branding.tsx') }] satisfies FeatureView[]
