/*
 * Registers the translation memory view, whose code is imported when load is called.
 */
import type { FeatureView } from '#core/frame/featureViews.ts'

export default [
  { at: 'translation-memory', load: () => import('./MemoryView.tsx') },
] satisfies FeatureView[]
