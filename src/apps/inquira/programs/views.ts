/*
 * Names two views, each imported only when its `load` is called.
 */
import type { FeatureView } from '#core/frame/featureViews.ts'

export default [
  { at: 'keys', load: () => import('./KeysView.tsx') },
  { at: 'webhooks', load: () => import('./WebhooksView.tsx') },
] satisfies FeatureView[]
