/*
 * Maps paths to the channel screens, each imported only when its loader runs.
 */
import type { FeatureView } from '#core/frame/featureViews.ts'

export default [
  { at: 'sms', load: () => import('./SMSCampaigns.tsx') },
  { at: 'push', load: () => import('./PushNotifications.tsx') },
  { at: 'social', load: () => import('./SocialPublishing.tsx') },
] satisfies FeatureView[]
