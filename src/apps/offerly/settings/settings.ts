/*
 * Describes the one settings panel of this app and the group it stands in. The panel's `group` has
 * to match a group's `key`, and its screen is loaded on demand.
 */
import { Palette } from 'lucide-react'
import type { SettingsPanel } from '#core/frame/settings/settingsPanels.ts'
import { lazyView } from '#core/ui/lazyView.ts'

const panels: SettingsPanel[] = [
  {
    key: 'looks',
    label: 'Looks',
    group: 'workspace',
    icon: Palette,
    description: 'What visitors see around the sections',
    keywords: ['brand', 'colour', 'color', 'company', 'name', 'footer', 'imprint'],
    screen: lazyView(() => import('./LookSettings.tsx')),
  },
]

export const settings = {
  groups: [{ key: 'workspace', label: 'Workspace', hint: 'For all pages and their visitors' }],
  panels,
}
