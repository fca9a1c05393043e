import type { DocumentPanel } from '../../frame/panels.ts'

export default [
  { at: 'writingCheckOpen', load: () => import('./CheckPanel.tsx') },
] satisfies DocumentPanel[]
