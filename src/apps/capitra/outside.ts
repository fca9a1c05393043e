/*
 * Maps the data room's address, with its token, to a page imported on demand.
 */
import type { OutsidePage } from '#core/outside/outsidePages.ts'

export default [
  { path: '/room/:token', load: () => import('./dataRoom/reader/RoomPage.tsx') },
] satisfies OutsidePage[]
