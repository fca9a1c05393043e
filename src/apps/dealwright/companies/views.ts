/*
 * Offers the company list as a view, imported on demand.
 */
import type { FeatureView } from '#core/frame/featureViews.ts'

export default [
  { at: 'companies', load: () => import('./CompanyList.tsx') },
] satisfies FeatureView[]
