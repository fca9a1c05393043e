/*
 * Lists the settings panels of the fund app, with the words that describe them.
 */
import { SquareKanban, Trash2 } from 'lucide-react'
import type { SettingsPanel } from '#core/frame/settings/settingsPanels.ts'
import { lazyView } from '#core/ui/lazyView.ts'

/**
 * Each screen sits behind a dynamic import, so its code is only fetched when it is needed.
 */
const panels: SettingsPanel[] = [
  {
    key: 'stages',
    label: 'Stages',
    group: 'fund',
    icon: SquareKanban,
    description: 'The way of a deal, from the first call to the signature',
    keywords: ['pipeline', 'probability', 'colour', 'color', 'columns', 'board'],
    screen: lazyView(() => import('./StageSettings.tsx')),
  },
  {
    key: 'deleted',
    label: 'Deleted',
    group: 'fund',
    icon: Trash2,
    description: 'Deals, companies and people that can still come back',
    keywords: ['restore', 'undo', 'trash', 'bin'],
    screen: lazyView(() => import('./DeletedSettings.tsx')),
  },
]

/**
 * The key of the group has to match the `group` of the panels above.
 */
export const settings = {
  groups: [{ key: 'fund', label: 'Fund' }],
  panels,
  placeholder: 'Search settings',
}
