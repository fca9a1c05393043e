/*
 * Ties the contacts path to its view, imported when `load` runs.
 */
import type { FeatureView } from '#core/frame/featureViews.ts'

export default [
  { at: 'contacts', load: () => import('./JurivaContacts.tsx') },
] satisfies FeatureView[]
