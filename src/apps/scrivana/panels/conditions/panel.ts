import type { DocumentPanel } from '../../frame/panels.ts'

export default [
  { at: 'variables', load: () => import('./VariablesPanel.tsx') },
  { at: 'conditionalOpen', load: () => import('./ConditionalPanel.tsx') },
] satisfies DocumentPanel[]
