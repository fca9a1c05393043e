import type { DocumentPanel } from '../../frame/panels.ts'

export default [
  { at: 'ai', load: () => import('./AiWritingPanel.tsx') },
  { at: 'aiGenerateOpen', load: () => import('./GenerateDialog.tsx') },
] satisfies DocumentPanel[]
