/*
 * Offers the templates at "templates", imported when load is called.
 */
import type { FeatureView } from '#core/frame/featureViews.ts'

export default [
  { at: 'templates', load: () => import('./WorkflowTemplates.tsx') },
] satisfies FeatureView[]
