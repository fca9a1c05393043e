import type { FeatureView } from '#core/frame/featureViews.ts'

export default [
  { at: 'ai-chat', load: () => import('./chat/AiChatView.tsx') },
  { at: 'ai-history', load: () => import('./threads/AiHistoryView.tsx') },
  { at: 'ai-usage', load: () => import('./usage/AiUsageView.tsx') },
] satisfies FeatureView[]
