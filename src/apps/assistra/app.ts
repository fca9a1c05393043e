/*
 * Describes Assistra to the suite: where it is found, how it looks, and what each role may do
 * there. The content sits behind a dynamic import, so its code is fetched when load is called.
 */
import { LifeBuoy } from 'lucide-react'
import type { SuiteApp } from '#core/apps/suiteApps.ts'

export default {
  id: 'assistra',
  title: 'Assistra',
  description: 'What customers ask, and who answers',
  route: '/assistra',
  paths: ['*'],
  icon: LifeBuoy,
  color: '#7c3aed',
  category: 'Support',
  keywords: ['helpdesk', 'support', 'ticket', 'customer', 'help', 'knowledge base', 'service'],
  opens: {
    viewer: 'Reads tickets, notes and reports',
    editor: 'Answers customers, and writes articles',
    admin: 'Names the mailbox, deadlines and rules',
  },
  load: () => import('./AssistraContent.tsx'),
} satisfies SuiteApp
