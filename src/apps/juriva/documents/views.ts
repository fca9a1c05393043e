/*
 * Ties the 'documents' place to its page, imported on demand.
 */
import type { FeatureView } from '#core/frame/featureViews.ts'

export default [
  { at: 'documents', load: () => import('./JurivaDocuments.tsx') },
] satisfies FeatureView[]
