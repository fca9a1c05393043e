/*
 * Offers the timesheet view, imported when load is first called.
 */
import type { FeatureView } from '#core/frame/featureViews.ts'

export default [
  { at: 'timesheet', load: () => import('./WorkstepTimesheetView.tsx') },
] satisfies FeatureView[]
