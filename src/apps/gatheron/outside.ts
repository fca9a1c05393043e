/*
 * Ties the path with a recording's token to its page.
 */
import type { OutsidePage } from '#core/outside/outsidePages.ts'

export default [
  { path: '/recording/:token', load: () => import('./shared/SharedRecording.tsx') },
] satisfies OutsidePage[]
