/*
 * Has the frame load the client's portal only when `portal` opens.
 */
import type { FeatureView } from '#core/frame/featureViews.ts'

export default [
  { at: 'portal', load: () => import('./JurivaClientPortal.tsx') },
] satisfies FeatureView[]
