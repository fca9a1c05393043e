/*
 * Registers the recruiting page, which is imported only when load is called.
 */
import type { FeatureView } from '#core/frame/featureViews.ts'

export default [
  { at: 'recruiting', load: () => import('./RecruitingPage.tsx') },
] satisfies FeatureView[]
