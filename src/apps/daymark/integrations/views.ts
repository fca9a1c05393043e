/*
 * Registers the view at 'integrations'; its component module is imported only when `load` is
 * called.
 */
import type { FeatureView } from '#core/frame/featureViews.ts'

export default [
  { at: 'integrations', load: () => import('./Integrations.tsx') },
] satisfies FeatureView[]
