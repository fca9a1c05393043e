import { BellRing, ShieldCheck, Sparkles } from 'lucide-react'
import type { FinancePanel } from '../settings/FinancePanel.ts'

export default [
  {
    key: 'users-security',
    label: 'Users & security',
    group: 'people',
    icon: ShieldCheck,
    description: 'Who may do what in these books, and how they are guarded.',
    keywords: [
      'members',
      'roles',
      'permissions',
      'invite',
      'two-factor',
      'session',
      'audit export',
    ],
    for: 'admin',
    load: () => import('./UsersSecurityPanel.tsx'),
  },
  {
    key: 'notifications',
    label: 'Notifications',
    group: 'people',
    icon: BellRing,
    description: 'Who is told what, over which channel, and when not.',
    keywords: ['email', 'slack', 'teams', 'quiet hours', 'digest', 'alerts'],
    for: 'admin',
    load: () => import('./NotificationsPanel.tsx'),
  },
  {
    key: 'ai-assistant',
    label: 'AI assistant',
    group: 'connections',
    icon: Sparkles,
    description: 'Where the AI may help with these books, and what it may see.',
    keywords: ['model', 'privacy', 'categorisation', 'receipts', 'artificial intelligence'],
    load: () => import('./AIAssistantPanel.tsx'),
  },
] satisfies FinancePanel[]
