/*
 * Registers the member list and the directory, each loaded on demand.
 */
import type { FeatureView } from '#core/frame/featureViews.ts'

export default [
  { at: 'members', load: () => import('./MemberList.tsx') },
  { at: 'directory', load: () => import('./Directory.tsx') },
] satisfies FeatureView[]
