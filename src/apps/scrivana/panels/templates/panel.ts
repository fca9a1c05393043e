import type { DocumentPanel } from '../../frame/panels.ts'

export default [
  { at: 'templates', load: () => import('./TemplatesPanel.tsx') },
  { at: 'templateLibraryOpen', load: () => import('./TemplateLibraryDialog.tsx') },
] satisfies DocumentPanel[]
