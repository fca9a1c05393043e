/*
 * Maps the addresses of the report pages to components loaded on demand.
 */
import type { FeatureView } from '#core/frame/featureViews.ts'

export default [
  { at: 'revenue-reports/reports', load: () => import('./ReportsBuilder.tsx') },
  { at: 'revenue-reports/exports', load: () => import('./ExportList.tsx') },
] satisfies FeatureView[]
