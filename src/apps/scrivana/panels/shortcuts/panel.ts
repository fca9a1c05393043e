import type { DocumentPanel } from '../../frame/panels.ts'

export default [
  { at: 'shortcutsOpen', load: () => import('./DocumentShortcutsDialog.tsx') },
] satisfies DocumentPanel[]
