import type { DocumentPanel } from '../../frame/panels.ts'

export default [
  { at: 'auditTrailOpen', load: () => import('./AuditTrailPanel.tsx') },
] satisfies DocumentPanel[]
