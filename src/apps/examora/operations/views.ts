/*
 * Ties addresses within the app to the pages of this folder, each imported when its `load` is
 * called, so a page's code is not needed before.
 */
import type { FeatureView } from '#core/frame/featureViews.ts'

export default [
  { at: 'automations', load: () => import('./AssessmentAutomations.tsx') },
  { at: 'workflows', load: () => import('./WorkflowBuilder.tsx') },
  { at: 'calendar', load: () => import('./AssessmentCalendar.tsx') },
  { at: 'proctoring', load: () => import('./ExamProctoring.tsx') },
  { at: 'notification-center', load: () => import('./NotificationCenter.tsx') },
] satisfies FeatureView[]
