/*
 * Ties the team's address to its view, imported when loaded.
 */
import type { FeatureView } from '#core/frame/featureViews.ts'

export default [{ at: 'teams', load: () => import('./ExamoraTeams.tsx') }] satisfies FeatureView[]
