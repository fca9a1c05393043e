/*
 * Registers the project screen, whose code loads when it is asked for.
 */
import type { FeatureView } from '#core/frame/featureViews.ts'

export default [
  { at: 'project', load: () => import('./ProjectScreen.tsx') },
] satisfies FeatureView[]
