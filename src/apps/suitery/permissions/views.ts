/*
 * Registers the permissions view; its page is imported when load is called.
 */
import type { FeatureView } from '#core/frame/featureViews.ts'

export default [
  { at: 'permissions', load: () => import('./PermissionMatrix.tsx') },
] satisfies FeatureView[]
