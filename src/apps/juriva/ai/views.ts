/*
 * Three addresses share one loader, so they open the same lazily loaded component.
 */
import type { FeatureView } from '#core/frame/featureViews.ts'

const load = () => import('./JurivaAiSuite.tsx')

export default [
  { at: 'ai-suite', load },
  { at: 'ai-draft', load },
  { at: 'ai-review', load },
] satisfies FeatureView[]
