import { Plug, Zap } from 'lucide-react'
import type { FinancePanel } from '../settings/FinancePanel.ts'

export default [
  {
    key: 'integrations',
    label: 'Integrations',
    group: 'connections',
    icon: Plug,
    description: 'Banks, payment services, the suite’s other apps, and keys for programs.',
    keywords: ['api key', 'bank feed', 'stripe', 'paypal', 'gateway', 'storage', 'connect'],
    load: () => import('./IntegrationsPanel.tsx'),
  },
  {
    key: 'automation',
    label: 'Automation',
    group: 'connections',
    icon: Zap,
    description: 'What happens by itself when something happens in the books.',
    keywords: ['webhook', 'rules', 'approvals', 'alerts', 'schedule'],
    for: 'admin',
    load: () => import('./AutomationPanel.tsx'),
  },
] satisfies FinancePanel[]
