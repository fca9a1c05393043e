/*
 * Registers one view, whose code is fetched when load is called.
 */
import type { FeatureView } from '#core/frame/featureViews.ts'

export default [
  { at: 'notifications', load: () => import('./Notifications.tsx') },
] satisfies FeatureView[]
