/*
 * Ties the place "contracts" to its view, whose code is fetched when load is called.
 */
import type { FeatureView } from '#core/frame/featureViews.ts'

export default [
  { at: 'contracts', load: () => import('./ContractsView.tsx') },
] satisfies FeatureView[]
