/*
 * Offers the public sign-up page, loading its code on demand.
 */
import type { OutsidePage } from '#core/outside/outsidePages.ts'

export default [
  { path: '/signup/:id', load: () => import('./SignUpPage.tsx') },
] satisfies OutsidePage[]
