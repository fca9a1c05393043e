/*
 * Maps the board path to a page module imported only when load is called.
 */
import type { OutsidePage } from '#core/outside/outsidePages.ts'

export default [
  { path: '/board/:slug', load: () => import('./shared/SharedBoardPage.tsx') },
] satisfies OutsidePage[]
