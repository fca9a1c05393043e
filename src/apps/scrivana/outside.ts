import type { OutsidePage } from '#core/outside/outsidePages.ts'

export default [
  { path: '/document/:token', load: () => import('./panels/share/SharedDocumentPage.tsx') },
] satisfies OutsidePage[]
