/*
 * Describes the practice's settings panel and the group it stands in; the screen itself is loaded
 * lazily.
 */
import { Scale } from 'lucide-react'
import type { SettingsPanel } from '#core/frame/settings/settingsPanels.ts'
import { lazyView } from '#core/ui/lazyView.ts'

const panels: SettingsPanel[] = [
  {
    key: 'practice',
    label: 'Practice',
    group: 'workspace',
    icon: Scale,
    description: 'Matter numbers, reminders and the page of clients',
    keywords: ['number', 'prefix', 'reminder', 'mail', 'client', 'portal', 'name'],
    role: 'editor',
    screen: lazyView(() => import('./JurivaSettings.tsx')),
  },
]

/**
 * The group's key has to match the `group` of the panel, here `workspace`.
 */
export const settings = {
  groups: [{ key: 'workspace', label: 'Workspace', hint: 'For the whole practice' }],
  panels,
}
