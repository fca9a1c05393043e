/*
 * Maps two places in the app to views that are imported only when needed.
 */
import type { FeatureView } from '#core/frame/featureViews.ts'

export default [
  { at: 'templates', load: () => import('./PatternlyLibrary.tsx') },
  { at: 'clauses', load: () => import('./clauses/ClauseBrowser.tsx') },
] satisfies FeatureView[]
