import type { FeatureView } from '#core/frame/featureViews.ts'

export default [
  { at: 'audiences/readers', load: () => import('./ReaderList.tsx') },
  { at: 'audiences/lists', load: () => import('./AudienceList.tsx') },
  { at: 'audiences/segments', load: () => import('./SegmentList.tsx') },
  { at: 'audiences/suppressions', load: () => import('./SuppressionList.tsx') },
  { at: 'audiences/health', load: () => import('./ListHealth.tsx') },
  { at: 'audiences/rules', load: () => import('./RuleList.tsx') },
  { at: 'audiences/imports', load: () => import('./ImportList.tsx') },
] satisfies FeatureView[]
