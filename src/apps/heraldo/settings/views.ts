/*
 * Maps the addresses of the newsletter settings to their pages; a page's module is imported when
 * `load` is called.
 */
import type { FeatureView } from '#core/frame/featureViews.ts'

export default [
  { at: 'settings/sender', load: () => import('./SenderSettings.tsx') },
  { at: 'settings/preferences', load: () => import('./PreferencesPageBuilder.tsx') },
  { at: 'settings/figures', load: () => import('./FigureSettings.tsx') },
  { at: 'settings/fields', load: () => import('./CustomFieldList.tsx') },
] satisfies FeatureView[]
