/*
 * Describes the app to the suite: where it lives, how it can be found, and what each role is told
 * it may do.
 */
import { Video } from 'lucide-react'
import type { SuiteApp } from '#core/apps/suiteApps.ts'

export default {
  id: 'meet',
  title: 'Gatheron',
  description: 'Meetings recorded, written down, and found again',
  route: '/gatheron',
  paths: ['*'],
  icon: Video,
  color: '#0891b2',
  category: 'Communication',
  keywords: ['meeting', 'recording', 'transcript', 'minutes', 'audio', 'action items', 'notes'],
  opens: {
    viewer: 'Hears and reads the workspace’s recordings',
    editor: 'Records meetings, and works with what was said',
    admin: 'The same, and deletes and shares what members hear',
  },
  // The content is imported only when load is called, not together with this description.
  load: () => import('./GatheronContent.tsx'),
} satisfies SuiteApp
