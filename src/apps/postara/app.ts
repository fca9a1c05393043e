/*
 * Describes the mail app to the suite; its views come through a dynamic import, which fetches
 * their code once load is called.
 */
import { Mail } from 'lucide-react'
import type { SuiteApp } from '#core/apps/suiteApps.ts'

export default {
  id: 'postara',
  title: 'Postara',
  description: 'All mailboxes in one place, each letter sent once',
  route: '/postara',
  paths: ['*'],
  icon: Mail,
  color: '#0284c7',
  category: 'Communication',
  keywords: ['mail', 'email', 'inbox', 'imap', 'gmail', 'outlook', 'letter', 'snooze'],
  load: () => import('./PostaraContent.tsx'),
} satisfies SuiteApp
