/*
 * Registers the announcements view, whose code loads when `load` is called.
 */
import type { FeatureView } from '#core/frame/featureViews.ts'

export default [
  { at: 'announcements', load: () => import('./AnnouncementList.tsx') },
] satisfies FeatureView[]
