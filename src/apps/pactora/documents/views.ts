/*
 * Registers the documents view, whose code loads on demand.
 */
import type { FeatureView } from '#core/frame/featureViews.ts'

export default [
  { at: 'documents', load: () => import('./DocumentRepository.tsx') },
] satisfies FeatureView[]
