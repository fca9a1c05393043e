/*
 * Offers the inbox view, imported when load is first called.
 */
import type { FeatureView } from '#core/frame/featureViews.ts'

export default [{ at: 'inbox', load: () => import('./Inbox.tsx') }] satisfies FeatureView[]
