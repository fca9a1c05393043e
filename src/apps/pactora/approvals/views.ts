/*
 * Ties two approval paths to views that are imported on demand.
 */
import type { FeatureView } from '#core/frame/featureViews.ts'

export default [
  { at: 'approvals/requests', load: () => import('./ApprovalList.tsx') },
  { at: 'approvals/chains', load: () => import('./ChainList.tsx') },
] satisfies FeatureView[]
