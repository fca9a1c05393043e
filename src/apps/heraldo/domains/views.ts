/*
 * Lists the three settings views, each with a dynamic import that runs when load is called.
 */
import type { FeatureView } from '#core/frame/featureViews.ts'

export default [
  { at: 'settings/senders', load: () => import('./SenderList.tsx') },
  { at: 'settings/domains', load: () => import('./DomainList.tsx') },
  { at: 'settings/warm-up', load: () => import('./WarmupPlans.tsx') },
] satisfies FeatureView[]
