import type { OutsidePage } from '#core/outside/outsidePages.ts'

export default [
  { path: '/notes/:token', load: () => import('./sharing/SharedPageView.tsx') },
] satisfies OutsidePage[]
