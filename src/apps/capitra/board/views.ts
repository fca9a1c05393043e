/*
 * Registers the board view at its path, fetched only when opened.
 */
import type { FeatureView } from '#core/frame/featureViews.ts'

export default [
  { at: 'board/management', load: () => import('./BoardManagement.tsx') },
] satisfies FeatureView[]
