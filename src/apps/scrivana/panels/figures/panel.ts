import type { DocumentPanel } from '../../frame/panels.ts'

export default [
  { at: 'analytics', load: () => import('./AnalyticsPanel.tsx') },
] satisfies DocumentPanel[]
