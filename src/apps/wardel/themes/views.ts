/*
 * Offers the themes panel at `themes`; its code loads on demand.
 */
import type { FeatureView } from '#core/frame/featureViews.ts'

export default [{ at: 'themes', load: () => import('./ThemesPanel.tsx') }] satisfies FeatureView[]
