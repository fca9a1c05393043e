import type { DocumentPanel } from '../../frame/panels.ts'

export default [
  { at: 'shareDialogOpen', load: () => import('./ShareDialog.tsx') },
] satisfies DocumentPanel[]
