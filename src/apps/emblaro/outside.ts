/*
 * Lists the page at /logo/:slug, whose code is fetched on demand.
 */
import type { OutsidePage } from '#core/outside/outsidePages.ts'

export default [
  { path: '/logo/:slug', load: () => import('./publicPage/PublicLogoPage.tsx') },
] satisfies OutsidePage[]
