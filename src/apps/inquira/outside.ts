/*
 * Serves the form page at `/form/:slug`, imported on `load`.
 */
import type { OutsidePage } from '#core/outside/outsidePages.ts'

export default [
  { path: '/form/:slug', load: () => import('./player/FormPage.tsx') },
] satisfies OutsidePage[]
