/*
 * Ties the knowledge place to its view, loaded on demand.
 */
import type { FeatureView } from '#core/frame/featureViews.ts'

export default [
  { at: 'knowledge', load: () => import('./KnowledgeBase.tsx') },
] satisfies FeatureView[]
