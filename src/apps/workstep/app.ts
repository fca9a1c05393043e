/*
 * Describes one app of the suite as plain data for listing, finding and opening it, and keeps the
 * app's own code out of this module until load is called.
 */
import { ListChecks } from 'lucide-react'
import type { SuiteApp } from '#core/apps/suiteApps.ts'

export default {
  id: 'workstep',
  title: 'Workstep',
  description: 'Projects, tasks and who does what by when',
  route: '/workstep',
  paths: ['*'],
  icon: ListChecks,
  color: '#c026d3',
  category: 'Productivity',
  keywords: ['task', 'project', 'todo', 'board', 'sprint', 'milestone', 'timesheet', 'plan'],
  opens: {
    viewer: 'Reads all projects and their tasks',
    editor: 'Works on all projects and tasks',
    admin: 'Connects projects with other programs',
  },
  load: () => import('./WorkstepApp.tsx'),
} satisfies SuiteApp
