/*
 * Lists the preferences view, whose code is fetched when `load` is called.
 */
import type { FeatureView } from '#core/frame/featureViews.ts'

export default [
  { at: 'preferences', load: () => import('./Preferences.tsx') },
] satisfies FeatureView[]
