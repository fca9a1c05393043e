/*
 * Registers the editor's view, whose code is loaded when `load` is called.
 */
import type { FeatureView } from '#core/frame/featureViews.ts'

export default [{ at: 'editor', load: () => import('./EditorView.tsx') }] satisfies FeatureView[]
