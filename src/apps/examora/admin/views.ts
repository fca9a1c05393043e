/*
 * Ties the address of each admin screen to a dynamic import, so that its code is fetched only when
 * load is called.
 */
import type { FeatureView } from '#core/frame/featureViews.ts'

export default [
  { at: 'roles', load: () => import('./RolePermissionManager.tsx') },
  { at: 'compliance', load: () => import('./ComplianceCenter.tsx') },
  { at: 'audit-trail', load: () => import('./AuditTrail.tsx') },
  { at: 'integrations', load: () => import('./IntegrationsHub.tsx') },
  { at: 'accessibility', load: () => import('./AccessibilityManager.tsx') },
] satisfies FeatureView[]
