/*
 * Ties four addresses of the pipeline to their views, whose code is imported only when load is
 * called.
 */
import type { FeatureView } from '#core/frame/featureViews.ts'

export default [
  { at: 'pipeline/board', load: () => import('./PipelineBoard.tsx') },
  { at: 'pipeline/investors', load: () => import('./InvestorTable.tsx') },
  { at: 'pipeline/scorecard', load: () => import('./Scorecard.tsx') },
  { at: 'pipeline/network', load: () => import('./NetworkMap.tsx') },
] satisfies FeatureView[]
