import type { DocumentPanel } from '../../frame/panels.ts'

export default [
  { at: 'approvals', load: () => import('./ApprovalsPanel.tsx') },
] satisfies DocumentPanel[]
