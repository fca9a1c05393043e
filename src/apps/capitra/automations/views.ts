/*
 * Registers the automations view at its path, fetched only when opened.
 */
import type { FeatureView } from '#core/frame/featureViews.ts'

export default [
  { at: 'automations', load: () => import('./Automations.tsx') },
] satisfies FeatureView[]
