/*
 * Registers the contact list at 'contacts', loaded through a dynamic import.
 */
import type { FeatureView } from '#core/frame/featureViews.ts'

export default [{ at: 'contacts', load: () => import('./ContactList.tsx') }] satisfies FeatureView[]
