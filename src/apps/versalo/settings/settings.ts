/*
 * Describes the settings panels of this app, with the keywords and the screen of each. The screens
 * are imported inside functions, so their code is loaded on demand and not together with this
 * list.
 */
import { SlidersHorizontal, TextCursorInput } from 'lucide-react'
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
  {
    key: 'snippets',
    label: 'Snippets',
    group: 'own',
    icon: TextCursorInput,
    description: 'Short codes that become texts while you type, on this device',
    keywords: ['shortcode', 'autotext', 'abbreviation'],
    screen: lazyView(() => import('./SnippetSettings.tsx')),
  },
]

/**
 * The panels name this group by its key, so 'own' has to stay the same in both places.
 */
export const settings = {
  groups: [{ key: 'own', label: 'Yours', hint: 'For you, in this workspace' }],
  panels,
}
