/*
 * Registers the `invoices` view, whose code is imported when `load` runs.
 */
import type { FeatureView } from '#core/frame/featureViews.ts'

export default [
  { at: 'invoices', load: () => import('./JurivaInvoices.tsx') },
] satisfies FeatureView[]
