import type { DocumentPanel } from '../../frame/panels.ts'

export default [
  { at: 'outlineOpen', load: () => import('./DocumentOutlinePanel.tsx') },
  { at: 'tocOpen', load: () => import('./DocumentContentsPanel.tsx') },
] satisfies DocumentPanel[]
