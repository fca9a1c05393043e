/*
 * Opens the same editor at three places, loading its code on demand.
 */
import type { FeatureView } from '#core/frame/featureViews.ts'

const load = () => import('./PageEditor.tsx')

export default [
  { at: 'proposal-editor', load },
  { at: 'sales-editor', load },
  { at: 'docs-editor', load },
] satisfies FeatureView[]
