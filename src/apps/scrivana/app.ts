import { FilePenLine } from 'lucide-react'
import type { SuiteApp } from '#core/apps/suiteApps.ts'

export default {
  id: 'scrivana',
  title: 'Scrivana',
  description: 'Contracts, proposals and letters',
  route: '/scrivana',
  paths: ['*'],
  icon: FilePenLine,
  color: '#0f766e',
  category: 'Documents',
  keywords: ['documents', 'word', 'docx', 'contract', 'proposal', 'letter', 'template', 'pdf'],
  opens: {
    viewer: 'Reads documents, but none that was sent for signature',
    editor: 'Writes all documents, signed letters included',
  },
  load: () => import('./ScrivanaApp.tsx'),
} satisfies SuiteApp
