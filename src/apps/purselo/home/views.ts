/*
 * Ties the place `home` to its view, imported when `load` is called.
 */
import type { FeatureView } from '#core/frame/featureViews.ts'

export default [{ at: 'home', load: () => import('./Home.tsx') }] satisfies FeatureView[]
