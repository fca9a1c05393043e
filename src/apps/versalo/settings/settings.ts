import { SlidersHorizontal } from 'lucide-react'
import type { SettingsPanel } from '#core/frame/settings/settingsPanels.ts'
import { lazyView } from '#core/ui/lazyView.ts'

const panels: SettingsPanel[] = [
  {
    key: 'editor',
    label: 'Translating',
    group: 'own',
    icon: SlidersHorizontal,
    description: 'Languages, the editor, and what it does by itself',
    keywords: ['font', 'size', 'propagate', 'language', 'match', 'check'],
    screen: lazyView(() => import('./EditorSettings.tsx')),
  },
]

export const settings = {
  groups: [{ key: 'own', label: 'Yours', hint: 'For you, in this workspace' }],
  panels,
}
