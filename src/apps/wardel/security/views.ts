/*
 * Registers the security view, whose component is imported when load is called.
 */
import type { FeatureView } from '#core/frame/featureViews.ts'

export default [
  { at: 'security', load: () => import('./SecurityPanel.tsx') },
] satisfies FeatureView[]
