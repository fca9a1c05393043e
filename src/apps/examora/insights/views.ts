/*
 * Ties each address of the insights to its screen; a screen's code is imported when its `load` is
 * called, not with this list.
 */
import type { FeatureView } from '#core/frame/featureViews.ts'

export default [
  { at: 'analytics', load: () => import('./ExamoraAnalytics.tsx') },
  { at: 'deep-analytics', load: () => import('./AssessmentAnalytics.tsx') },
  { at: 'benchmarking', load: () => import('./ScoreBenchmarking.tsx') },
  { at: 'report-builder', load: () => import('./ReportBuilder.tsx') },
  { at: 'ai-suite', load: () => import('./ExamoraAISuite.tsx') },
] satisfies FeatureView[]
