/*
 * Registers the payroll page at `payroll`, loaded only when needed.
 */
import type { FeatureView } from '#core/frame/featureViews.ts'

export default [{ at: 'payroll', load: () => import('./PayrollPage.tsx') }] satisfies FeatureView[]
