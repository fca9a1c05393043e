/*
 * Ties each place in the outreach and analytics sections to the screen shown there, imported only
 * when its load function is called, so that screens can be split into separate chunks.
 */
import type { FeatureView } from '#core/frame/featureViews.ts'

export default [
  { at: 'outreach/followup_queue', load: () => import('./FollowUps.tsx') },
  { at: 'outreach/tracker', load: () => import('./LetterTracker.tsx') },
  { at: 'outreach/email_sequences', load: () => import('./Sequences.tsx') },
  { at: 'outreach/meetings', load: () => import('./Meetings.tsx') },
  { at: 'outreach/intros', load: () => import('./Intros.tsx') },
  { at: 'outreach/email_templates', load: () => import('./Templates.tsx') },
  { at: 'analytics/outreach_analytics', load: () => import('./OutreachAnalytics.tsx') },
] satisfies FeatureView[]
