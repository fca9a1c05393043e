import type { OutsidePage } from '#core/outside/outsidePages.ts'

export default [
  { path: '/chats/:token', load: () => import('./sharing/SharedChatView.tsx') },
] satisfies OutsidePage[]
