/*
 * Describes Inquira to the suite: its route, its looks, the words it is found by and what each
 * role may do in it.
 */
import { ListChecks } from 'lucide-react'
import type { SuiteApp } from '#core/apps/suiteApps.ts'

export default {
  id: 'inquira',
  title: 'Inquira',
  description: 'Forms answered one question at a time, in any language',
  route: '/inquira',
  paths: ['*'],
  icon: ListChecks,
  color: '#6366f1',
  category: 'Marketing',
  keywords: ['form', 'survey', 'questionnaire', 'feedback', 'poll', 'nps', 'answers'],
  opens: {
    guest: 'The forms and answers that somebody let them see',
    viewer: 'Reads the forms and answers that their authors share with them',
    editor: 'Makes forms, publishes them and reads the answers',
    admin: 'The same: a form is its author’s, and others see it once they are on the author’s list',
  },
  // The import runs only when load is called, so the screens stay out of whatever merely lists the
  // apps.
  load: () => import('./InquiraContent.tsx'),
} satisfies SuiteApp
