/*
 * Describes the Runnel app to the suite as plain data: its route, look, search words and loader.
 */
import { Workflow } from 'lucide-react'
import type { SuiteApp } from '#core/apps/suiteApps.ts'

export default {
  id: 'runnel',
  title: 'Runnel',
  description: 'Draws workflows and tries them out',
  route: '/runnel',
  paths: ['*'],
  icon: Workflow,
  color: '#c026d3',
  category: 'Automation',
  keywords: ['workflow', 'automation', 'trigger', 'flow', 'diagram', 'simulation'],
  // Leaves the editor's code unloaded until load is called.
  load: () => import('./RunnelApp.tsx'),
} satisfies SuiteApp
