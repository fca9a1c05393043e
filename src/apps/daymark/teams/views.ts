/*
 * Registers the teams view under `teams`, importing its component on demand.
 */
import type { FeatureView } from '#core/frame/featureViews.ts'

export default [{ at: 'teams', load: () => import('./Teams.tsx') }] satisfies FeatureView[]
