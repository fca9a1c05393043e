/*
 * Maps two paths to their views, each imported only when its load is called.
 */
import type { FeatureView } from '#core/frame/featureViews.ts'

export default [
  { at: 'alerts', load: () => import('./AlertsCenter.tsx') },
  { at: 'settings/notifications', load: () => import('./NotificationPreferencesManager.tsx') },
] satisfies FeatureView[]
