/*
 * Registers the shared deck's page, whose code is imported on demand.
 */
import type { OutsidePage } from '#core/outside/outsidePages.ts'

export default [
  { path: '/deck/:token', load: () => import('./shared/SharedDeckPage.tsx') },
] satisfies OutsidePage[]
