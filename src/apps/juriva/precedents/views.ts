/*
 * Has the frame load the precedents only when `precedents` opens.
 */
import type { FeatureView } from '#core/frame/featureViews.ts'

export default [
  { at: 'precedents', load: () => import('./JurivaPrecedents.tsx') },
] satisfies FeatureView[]
