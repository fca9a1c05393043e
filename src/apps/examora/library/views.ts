/*
 * Maps two view paths to pages, each imported when load is called.
 */
import type { FeatureView } from '#core/frame/featureViews.ts'

export default [
  { at: 'templates', load: () => import('./TemplateGallery.tsx') },
  { at: 'marketplace', load: () => import('./AssessmentMarketplace.tsx') },
] satisfies FeatureView[]
