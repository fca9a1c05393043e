import type { DocumentPanel } from '../../frame/panels.ts'

export default [
  { at: 'fields', load: () => import('./FieldsPanel.tsx') },
  { at: 'recipients', load: () => import('./RecipientsPanel.tsx') },
  { at: 'recipientsOpen', load: () => import('./RecipientsDialog.tsx') },
  { at: 'signatures', load: () => import('./SignaturesPanel.tsx') },
  { at: 'sendDialogOpen', load: () => import('./SendDialog.tsx') },
] satisfies DocumentPanel[]
