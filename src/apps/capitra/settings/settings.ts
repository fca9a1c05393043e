/*
 * Declares the settings panels, the groups they stand under and the hint of the search field, all
 * as plain data. Each screen is given as a dynamic import, so its code is not loaded along with
 * this list.
 */
import { Bell, Download, Rocket, Users } from 'lucide-react'
import type { SettingsPanel } from '#core/frame/settings/settingsPanels.ts'
import { lazyView } from '#core/ui/lazyView.ts'

/**
 * A panel joins its group by key, so its group has to be one of the keys declared below. The
 * keywords hold words that the label lacks: 'excel' and 'word' for Export, say. The imported
 * modules each have their component as the default export.
 */
const panels: SettingsPanel[] = [
  {
    key: 'round',
    label: 'Round',
    group: 'round',
    icon: Rocket,
    description: 'Target, days, and what letters say of your company',
    keywords: ['target', 'valuation', 'currency', 'sectors', 'milestone', 'close'],
    screen: lazyView(() => import('./RoundSettings.tsx')),
  },
  {
    key: 'team',
    label: 'Team',
    group: 'round',
    icon: Users,
    description: 'Who looks after which investors',
    keywords: ['people', 'members', 'colleagues', 'role'],
    screen: lazyView(() => import('./TeamSettings.tsx')),
  },
  {
    key: 'notifications',
    label: 'Notifications',
    group: 'own',
    icon: Bell,
    description: 'What you are written about, and how often',
    keywords: ['digest', 'email', 'slack', 'push', 'weekly'],
    screen: lazyView(() => import('./NotificationSettings.tsx')),
  },
  {
    key: 'export',
    label: 'Export',
    group: 'round',
    icon: Download,
    description: 'The round as files',
    keywords: ['csv', 'excel', 'word', 'report', 'download'],
    screen: lazyView(() => import('./ExportSettings.tsx')),
  },
]

/**
 * The key is what panels refer to and the label is what is read: Notifications says 'own' and so
 * belongs under You, the other panels belong to Round.
 */
export const settings = {
  groups: [
    { key: 'round', label: 'Round' },
    { key: 'own', label: 'You' },
  ],
  panels,
  placeholder: 'Search settings',
}
