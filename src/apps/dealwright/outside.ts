/*
 * Declares the proposal page under its token path, loaded on demand.
 */
import type { OutsidePage } from '#core/outside/outsidePages.ts'

export default [
  { path: '/proposals/:token', load: () => import('./proposal/ProposalPage.tsx') },
] satisfies OutsidePage[]
