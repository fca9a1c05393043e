/*
 * Ties two content library paths to views that are imported only once load runs.
 */
import type { FeatureView } from '#core/frame/featureViews.ts'

export default [
  { at: 'content-library/snippets', load: () => import('./SnippetList.tsx') },
  { at: 'content-library/dynamic', load: () => import('./DynamicContentManager.tsx') },
] satisfies FeatureView[]
