/*
 * Names the glossary view, whose code is fetched only when load is called.
 */
import type { FeatureView } from '#core/frame/featureViews.ts'

export default [
  { at: 'glossary', load: () => import('./GlossaryView.tsx') },
] satisfies FeatureView[]
