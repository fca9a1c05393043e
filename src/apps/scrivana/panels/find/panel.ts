import type { DocumentPanel } from '../../frame/panels.ts'

export default [
  { at: 'findReplaceOpen', load: () => import('./FindReplaceBar.tsx') },
] satisfies DocumentPanel[]
