/*
 * Registers the event types screen, whose code loads on demand.
 */
import type { FeatureView } from '#core/frame/featureViews.ts'

export default [{ at: 'types', load: () => import('./EventTypes.tsx') }] satisfies FeatureView[]
