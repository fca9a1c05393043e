/*
 * Maps the paths of the transactional screens to their components, which are imported when a path
 * is first loaded.
 */
import type { FeatureView } from '#core/frame/featureViews.ts'

export default [
  { at: 'transactional/messages', load: () => import('./TransactionalEmailManager.tsx') },
  { at: 'transactional/templates', load: () => import('./TemplateList.tsx') },
  { at: 'transactional/statistics', load: () => import('./TransactionalEmails.tsx') },
] satisfies FeatureView[]
