import { Signature } from 'lucide-react'
import type { SuiteApp } from '#core/apps/suiteApps.ts'

export default {
  id: 'inkseal',
  title: 'Inkseal',
  description: 'Agreements, signed and sealed',
  route: '/inkseal',
  paths: ['*'],
  icon: Signature,
  color: '#1e40af',
  category: 'Documents',
  keywords: ['signature', 'sign', 'esign', 'contract', 'agreement', 'envelope', 'pdf'],
  opens: {
    viewer: 'Signs what is sent to them',
    editor: 'Sends agreements, and reads all of them',
  },
  load: () => import('./InksealShell.tsx'),
} satisfies SuiteApp
