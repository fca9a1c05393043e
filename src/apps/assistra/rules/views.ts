/*
 * Maps the three rule pages to their paths; a page's code loads on demand.
 */
import type { FeatureView } from '#core/frame/featureViews.ts'

export default [
  { at: 'rules/routing', load: () => import('./RoutingRules.tsx') },
  { at: 'rules/deadlines', load: () => import('./Deadlines.tsx') },
  { at: 'rules/automation', load: () => import('./AutomationRules.tsx') },
] satisfies FeatureView[]
