/*
 * Ties the compliance path to its screen, imported on demand.
 */
import type { FeatureView } from '#core/frame/featureViews.ts'

export default [
  { at: 'list-health/compliance', load: () => import('./ComplianceAuditLog.tsx') },
] satisfies FeatureView[]
