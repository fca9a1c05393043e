/*
 * Ties three paths to their screens, each fetched by a dynamic import when load is called.
 */
import type { FeatureView } from '#core/frame/featureViews.ts'

export default [
  { at: 'ai/models', load: () => import('./AiModels.tsx') },
  { at: 'ai/usage', load: () => import('./AiUsage.tsx') },
  { at: 'ai/limits', load: () => import('./AiLimits.tsx') },
] satisfies FeatureView[]
