/*
 * Maps the file library and the brand kit to their paths, importing each on demand.
 */
import type { FeatureView } from '#core/frame/featureViews.ts'

export default [
  { at: 'assets/files', load: () => import('./HeraldoAssets.tsx') },
  { at: 'assets/brand', load: () => import('./BrandKitEditor.tsx') },
] satisfies FeatureView[]
