/*
 * Declares the settings view, whose code is imported when `load` is called.
 */
import type { FeatureView } from '#core/frame/featureViews.ts'

export default [{ at: 'settings', load: () => import('./Settings.tsx') }] satisfies FeatureView[]
