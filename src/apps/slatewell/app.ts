import { PencilRuler } from 'lucide-react'
import type { SuiteApp } from '#core/apps/suiteApps.ts'

export default {
  id: 'slatewell',
  title: 'Slatewell',
  description: 'A whiteboard on which a whole team thinks at once',
  route: '/slatewell',
  paths: ['*'],
  icon: PencilRuler,
  color: '#e11d48',
  category: 'Design',
  keywords: ['whiteboard', 'board', 'sticky notes', 'diagram', 'flowchart', 'canvas', 'brainstorm'],
  opens: {
    viewer: 'Reads boards, comments on them and reacts to what stands there',
    editor: 'Draws on boards, presents them and shares them by link',
  },
  load: () => import('./SlatewellContent.tsx'),
} satisfies SuiteApp
