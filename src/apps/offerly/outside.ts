/*
 * Registers the offer page, which takes its token from the path.
 */
import type { OutsidePage } from '#core/outside/outsidePages.ts'

export default [
  { path: '/offer/:token', load: () => import('./reader/SalesPage.tsx') },
] satisfies OutsidePage[]
