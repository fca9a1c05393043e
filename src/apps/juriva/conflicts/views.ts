/*
 * Ties the conflicts path to its view, imported when `load` runs.
 */
import type { FeatureView } from '#core/frame/featureViews.ts'

export default [
  { at: 'conflicts', load: () => import('./JurivaConflicts.tsx') },
] satisfies FeatureView[]
