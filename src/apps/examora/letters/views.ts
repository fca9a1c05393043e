/*
 * Ties the communications view to its module, imported when load is called.
 */
import type { FeatureView } from '#core/frame/featureViews.ts'

export default [
  { at: 'communications', load: () => import('./CommunicationHub.tsx') },
] satisfies FeatureView[]
