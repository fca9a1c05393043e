/*
 * Leads /mail/ and a key to ReaderPage, loaded on demand.
 */
import type { OutsidePage } from '#core/outside/outsidePages.ts'

export default [
  { path: '/mail/:key', load: () => import('./readerPage/ReaderPage.tsx') },
] satisfies OutsidePage[]
