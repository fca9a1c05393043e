/*
 * Gives the frame the two form views, each imported when loaded.
 */
import type { FeatureView } from '#core/frame/featureViews.ts'

export default [
  { at: 'forms', load: () => import('./FormList.tsx') },
  { at: 'form', load: () => import('./FormEditor.tsx') },
] satisfies FeatureView[]
