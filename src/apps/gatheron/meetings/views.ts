/*
 * Gives the place `meetings` its view, imported when `load` is called.
 */
import type { FeatureView } from '#core/frame/featureViews.ts'

export default [{ at: 'meetings', load: () => import('./Meetings.tsx') }] satisfies FeatureView[]
