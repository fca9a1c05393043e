/*
 * Registers the availability view, whose component is imported only when `load` runs.
 */
import type { FeatureView } from '#core/frame/featureViews.ts'

export default [
  { at: 'availability', load: () => import('./Availability.tsx') },
] satisfies FeatureView[]
