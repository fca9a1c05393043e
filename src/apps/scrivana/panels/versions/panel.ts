import type { DocumentPanel } from '../../frame/panels.ts'

export default [
  { at: 'versionHistoryOpen', load: () => import('./VersionHistoryPanel.tsx') },
] satisfies DocumentPanel[]
