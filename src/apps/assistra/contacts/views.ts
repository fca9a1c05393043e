/*
 * Registers the list of customers under 'contacts', loaded on demand.
 */
import type { FeatureView } from '#core/frame/featureViews.ts'

export default [
  { at: 'contacts', load: () => import('./ContactsPage.tsx') },
] satisfies FeatureView[]
