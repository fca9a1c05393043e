import { SlidersHorizontal, SpellCheck } from 'lucide-react'
import { AppFrame } from '#core/frame/AppFrame.tsx'
import { lazyView } from '#core/ui/lazyView.ts'

const groups = [
  {
    views: [
      {
        key: 'check',
        label: 'Check a text',
        icon: SpellCheck,
        isFull: true,
        screen: lazyView(() => import('./checker/ProseloContent.tsx')),
      },
    ],
  },
]

const settings = {
  groups: [{ key: 'checking', label: 'Checking', hint: 'For you, on this device' }],
  panels: [
    {
      key: 'checks',
      label: 'What is checked',
      group: 'checking',
      icon: SpellCheck,
      description: 'Here and inside your pages and documents.',
      keywords: ['language', 'model', 'tone', 'grammar', 'spelling', 'style', 'sensitivity'],
      screen: lazyView(() => import('./settings/CheckSettings.tsx')),
    },
    {
      key: 'results',
      label: 'How it is shown',
      group: 'checking',
      icon: SlidersHorizontal,
      description: 'Marks, lists and small effects.',
      keywords: ['highlight', 'score', 'sound', 'confetti', 'animations', 'compact'],
      screen: lazyView(() => import('./settings/ResultSettings.tsx')),
    },
  ],
}

/** The writing checker. */
export default function ProseloApp() {
  return <AppFrame app="proselo" groups={groups} settings={settings} />
}
