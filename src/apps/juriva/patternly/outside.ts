/*
 * Registers the address for filling in, whose page loads on demand.
 */
import type { OutsidePage } from '#core/outside/outsidePages.ts'

export default [
  { path: '/fill-in/:token', load: () => import('./outside/FillInPage.tsx') },
] satisfies OutsidePage[]
