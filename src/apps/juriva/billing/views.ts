/*
 * Serves one page, loaded on demand, at both billing paths.
 */
import type { FeatureView } from '#core/frame/featureViews.ts'

const load = () => import('./JurivaTimeBilling.tsx')

export default [
  { at: 'billing', load },
  { at: 'timesheets', load },
] satisfies FeatureView[]
