/*
 * Puts the suite's page at 'ai-suite' and loads it on demand.
 */
import type { FeatureView } from '#core/frame/featureViews.ts'

export default [
  { at: 'ai-suite', load: () => import('./AiProductivitySuite.tsx') },
] satisfies FeatureView[]
