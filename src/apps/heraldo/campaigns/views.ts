/*
 * Ties the places of the campaign views to their modules. The imports are dynamic, so a module is
 * loaded only when its load function is called.
 */
import type { FeatureView } from '#core/frame/featureViews.ts'

export default [
  { at: 'campaigns/all', load: () => import('./CampaignList.tsx') },
  { at: 'campaigns/sending', load: () => import('./SendJobList.tsx') },
  { at: 'campaigns/reviews', load: () => import('./ReviewList.tsx') },
  { at: 'campaigns/compare', load: () => import('./CampaignComparison.tsx') },
  { at: 'campaigns/goals', load: () => import('./GoalList.tsx') },
  { at: 'campaigns/errors', load: () => import('./SendErrorList.tsx') },
  { at: 'campaign', load: () => import('./CampaignPage.tsx') },
] satisfies FeatureView[]
