/*
 * Registers the playbook screen, whose code loads only when `load` is called.
 */
import type { FeatureView } from '#core/frame/featureViews.ts'

export default [{ at: 'playbook', load: () => import('./Playbook.tsx') }] satisfies FeatureView[]
