/*
 * Ties each place in this part of the app to the component shown there. Every `load` is a dynamic
 * import, so a view's code is fetched when it is called for, and `satisfies` checks the entries
 * while keeping their exact types.
 */
import type { FeatureView } from '#core/frame/featureViews.ts'

export default [
  { at: 'audiences/readers', load: () => import('./ReaderList.tsx') },
  { at: 'reader', load: () => import('./ReaderProfile.tsx') },
  { at: 'audiences/lists', load: () => import('./AudienceList.tsx') },
  { at: 'audiences/segments', load: () => import('./SegmentList.tsx') },
  { at: 'list-health/suppressions', load: () => import('./SuppressionList.tsx') },
  { at: 'list-health/overview', load: () => import('./ListHealth.tsx') },
  { at: 'list-health/rules', load: () => import('./RuleList.tsx') },
  { at: 'audiences/imports', load: () => import('./ImportList.tsx') },
  { at: 'audiences/tags', load: () => import('./TagManager.tsx') },
  { at: 'list-health/engagement', load: () => import('../figures/readers/Scoring.tsx') },
] satisfies FeatureView[]
