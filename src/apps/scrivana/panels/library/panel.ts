import type { DocumentPanel } from '../../frame/panels.ts'

export default [
  { at: 'contentLibraryOpen', load: () => import('./ContentLibraryPanel.tsx') },
] satisfies DocumentPanel[]
