/*
 * Maps `/matter/:token` to the matter page, imported when `load` is called.
 */
import type { OutsidePage } from '#core/outside/outsidePages.ts'

export default [
  { path: '/matter/:token', load: () => import('./client/MatterPage.tsx') },
] satisfies OutsidePage[]
