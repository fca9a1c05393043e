/*
 * Ties the path 'departments' to its page, imported on demand.
 */
import type { FeatureView } from '#core/frame/featureViews.ts'

export default [
  { at: 'departments', load: () => import('./DepartmentsPage.tsx') },
] satisfies FeatureView[]
