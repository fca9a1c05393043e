/*
 * Ties two view names to their modules, each imported when its load is called.
 */
import type { FeatureView } from '#core/frame/featureViews.ts'

export default [
  { at: 'invitations', load: () => import('./InvitationManager.tsx') },
  { at: 'live-monitor', load: () => import('./LiveMonitor.tsx') },
] satisfies FeatureView[]
