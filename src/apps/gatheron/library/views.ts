/*
 * Gives the place `library` its view, imported when `load` is called.
 */
import type { FeatureView } from '#core/frame/featureViews.ts'

export default [{ at: 'library', load: () => import('./Library.tsx') }] satisfies FeatureView[]
