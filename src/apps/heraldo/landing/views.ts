/*
 * Names the app's landing page views and loads each one's code when asked.
 */
import type { FeatureView } from '#core/frame/featureViews.ts'

export default [
  { at: 'landing-pages', load: () => import('./LandingPageList.tsx') },
  { at: 'landing-page', load: () => import('./LandingPageEditor.tsx') },
] satisfies FeatureView[]
