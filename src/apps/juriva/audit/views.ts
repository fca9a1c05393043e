/*
 * Ties the address 'audit' to the log, imported on demand.
 */
import type { FeatureView } from '#core/frame/featureViews.ts'

export default [{ at: 'audit', load: () => import('./JurivaAuditLog.tsx') }] satisfies FeatureView[]
