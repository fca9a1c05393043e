/*
 * Ties two addresses to views that are imported only when loaded.
 */
import type { FeatureView } from '#core/frame/featureViews.ts'

export default [
  { at: 'iq-center', load: () => import('./IQCenter.tsx') },
  { at: 'coding-challenges', load: () => import('./CodingChallenges.tsx') },
] satisfies FeatureView[]
