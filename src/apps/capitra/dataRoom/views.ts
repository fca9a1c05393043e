/*
 * Maps three data room paths to dynamic imports, so each view loads only when needed.
 */
import type { FeatureView } from '#core/frame/featureViews.ts'

export default [
  { at: 'dataroom/documents', load: () => import('./Documents.tsx') },
  { at: 'dataroom/access', load: () => import('./AccessActivity.tsx') },
  { at: 'dataroom/portal', load: () => import('./Portal.tsx') },
] satisfies FeatureView[]
