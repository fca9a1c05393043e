/*
 * Registers the grading view, whose component is imported only on load.
 */
import type { FeatureView } from '#core/frame/featureViews.ts'

export default [{ at: 'grading', load: () => import('./Grading.tsx') }] satisfies FeatureView[]
