/*
 * Ties three places of the app to their pages, each imported when its `load` is called.
 */
import type { FeatureView } from '#core/frame/featureViews.ts'

export default [
  { at: 'people', load: () => import('./PeoplePage.tsx') },
  { at: 'person', load: () => import('./PersonPage.tsx') },
  { at: 'me', load: () => import('./MyPage.tsx') },
] satisfies FeatureView[]
