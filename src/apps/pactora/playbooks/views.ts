/*
 * Ties the playbooks place to a view loaded when load runs.
 */
import type { FeatureView } from '#core/frame/featureViews.ts'

export default [
  { at: 'playbooks', load: () => import('./PlaybookList.tsx') },
] satisfies FeatureView[]
