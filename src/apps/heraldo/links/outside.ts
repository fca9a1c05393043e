/*
 * Leads /go/ and a code to ShortLink, loaded on demand.
 */
import type { OutsidePage } from '#core/outside/outsidePages.ts'

export default [
  { path: '/go/:code', load: () => import('./ShortLink.tsx') },
] satisfies OutsidePage[]
