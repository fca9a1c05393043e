/*
 * Ties places in the app to their screens, each fetched by a dynamic import once its load is
 * called.
 */
import type { FeatureView } from '#core/frame/featureViews.ts'

export default [
  { at: 'automations/all', load: () => import('./AutomationList.tsx') },
  { at: 'automations/templates', load: () => import('./TemplateLibrary.tsx') },
  { at: 'drip', load: () => import('./DripSequences.tsx') },
  { at: 'automation', load: () => import('./AutomationPage.tsx') },
] satisfies FeatureView[]
