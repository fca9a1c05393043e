/*
 * Describes the app to the suite as plain data: its address, its looks, the words to find it by
 * and what each role may expect. The content itself is imported only when load is called.
 */
import { GraduationCap } from 'lucide-react'
import type { SuiteApp } from '#core/apps/suiteApps.ts'

export default {
  id: 'examora',
  title: 'Examora',
  description: 'The same fair test for everyone who applies',
  route: '/examora',
  paths: ['*'],
  icon: GraduationCap,
  color: '#f59e0b',
  category: 'People',
  keywords: ['assessment', 'test', 'exam', 'quiz', 'hiring', 'candidate', 'coding', 'iq', 'score'],
  opens: {
    viewer: 'Gets in once an admin adds them to the team of the assessments',
    editor: 'The same: any colleague may be a candidate tomorrow',
    admin: 'Makes tests, sees candidates and results, and chooses the team',
  },
  load: () => import('./ExamoraContent.tsx'),
} satisfies SuiteApp
