import type { OutsidePage } from '#core/outside/outsidePages.ts'

export default [
  { path: '/fiscora/portal/accept/:token', load: () => import('./portal/visit/PapersPage.tsx') },
] satisfies OutsidePage[]
