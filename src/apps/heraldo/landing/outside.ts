/*
 * Opens landing pages to visitors at the path landingAddress builds.
 */
import type { OutsidePage } from '#core/outside/outsidePages.ts'

export default [
  { path: '/page/:code/:slug', load: () => import('./LandingPage.tsx') },
] satisfies OutsidePage[]
