/*
 * Registers the `esign` view, whose code is imported when `load` runs.
 */
import type { FeatureView } from '#core/frame/featureViews.ts'

export default [{ at: 'esign', load: () => import('./JurivaESign.tsx') }] satisfies FeatureView[]
