/*
 * Ties the public support path to its page, loaded on demand.
 */
import type { OutsidePage } from '#core/outside/outsidePages.ts'

export default [
  { path: '/support/:token', load: () => import('./outside/SupportPage.tsx') },
] satisfies OutsidePage[]
