/*
 * Gives the place `research` its screen, loaded by dynamic import.
 */
import type { FeatureView } from '#core/frame/featureViews.ts'

export default [
  { at: 'research', load: () => import('./JurivaResearch.tsx') },
] satisfies FeatureView[]
