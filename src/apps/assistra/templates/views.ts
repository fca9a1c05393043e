/*
 * Ties four paths to their pages. Each page's module is imported when its load function is called,
 * not before.
 */
import type { FeatureView } from '#core/frame/featureViews.ts'

export default [
  { at: 'templates/replies', load: () => import('./ReplyTemplates.tsx') },
  { at: 'templates/macros', load: () => import('./MacroList.tsx') },
  { at: 'templates/tickets', load: () => import('./TicketTemplates.tsx') },
  { at: 'templates/tags', load: () => import('./TagManager.tsx') },
] satisfies FeatureView[]
