/*
 * Puts the template library at the place called 'templates', loaded on demand.
 */
import type { FeatureView } from '#core/frame/featureViews.ts'

export default [
  { at: 'templates', load: () => import('./TemplateLibrary.tsx') },
] satisfies FeatureView[]
