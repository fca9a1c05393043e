/*
 * Maps paths to the views of this folder, each behind a dynamic import, so its code is loaded only
 * when `load` is called.
 */
import type { FeatureView } from '#core/frame/featureViews.ts'

export default [
  { at: 'events/custom', load: () => import('./CustomEventList.tsx') },
  { at: 'events/webhooks', load: () => import('./WebhookManager.tsx') },
  { at: 'integrations/ecosystem', load: () => import('./EcosystemView.tsx') },
  { at: 'integrations/external', load: () => import('./DeveloperPortal.tsx') },
  { at: 'integrations/webhook-logs', load: () => import('./WebhookLogView.tsx') },
] satisfies FeatureView[]
