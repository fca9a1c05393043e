import type { DocumentPanel } from '../../frame/panels.ts'

export default [
  { at: 'comments', load: () => import('./CommentsPanel.tsx') },
] satisfies DocumentPanel[]
