/*
 * Registers the integrations view, whose code is imported when load is called.
 */
import type { FeatureView } from '#core/frame/featureViews.ts'

export default [
  { at: 'integrations', load: () => import('./IntegrationHubDashboard.tsx') },
] satisfies FeatureView[]
