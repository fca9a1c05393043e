import { Keyboard, PenLine } from 'lucide-react'
import type { SettingsGroup, SettingsPanel } from '#core/frame/settings/settingsPanels.ts'
import { lazyView } from '#core/ui/lazyView.ts'

const groups: readonly SettingsGroup[] = [{ key: 'writing', label: 'Writing' }]

const panels: readonly SettingsPanel[] = [
  {
    key: 'suggestions',
    label: 'Suggestions',
    group: 'writing',
    icon: PenLine,
    description: 'Help while you write.',
    keywords: ['ai', 'ghost', 'completion', 'autocomplete'],
    screen: lazyView(() => import('./SuggestionSettings.tsx')),
  },
  {
    key: 'shortcuts',
    label: 'Keyboard shortcuts',
    group: 'writing',
    icon: Keyboard,
    description: 'The keys that you use in a page. They follow you to every device.',
    keywords: ['keys', 'hotkeys', 'bindings'],
    screen: lazyView(() => import('./ShortcutSettings.tsx')),
  },
]

export const settings = { groups, panels }
