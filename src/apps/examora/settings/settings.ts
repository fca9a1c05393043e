/*
 * Lists the panels of the assessment settings, with the words to find them by and the right each
 * one asks for. Five of them share one module and differ by the tab they pick from it;
 * integrations brings its own screen. Screens are wrapped in lazyView, so their code is imported
 * separately from this list.
 */
import { Building2, Database, Mail, Palette, Plug, ShieldCheck } from 'lucide-react'
import type { SettingsPanel } from '#core/frame/settings/settingsPanels.ts'
import { lazyView } from '#core/ui/lazyView.ts'
import type { SettingTab } from './settingRows.ts'

/**
 * The shared module exports a record of panels and no default, so the one for this tab is wrapped
 * as a default export, the same shape the import for integrations resolves to.
 */
const screenOf = (tab: SettingTab) =>
  lazyView(async () => ({ default: (await import('./settingPanels.tsx')).panels[tab] }))

/**
 * Where a screen comes from screenOf, the tab passed to it has to be a SettingTab. The key beside
 * it is written separately, so keep the two alike when adding a panel.
 */
const panels: SettingsPanel[] = [
  {
    key: 'general',
    label: 'General',
    group: 'team',
    icon: Building2,
    description: 'Time, pass mark and how tests are scored',
    keywords: ['duration', 'score', 'random'],
    right: 'admin',
    screen: screenOf('general'),
  },
  {
    key: 'branding',
    label: 'Branding',
    group: 'team',
    icon: Palette,
    description: 'What candidates see of your company',
    keywords: ['color', 'company', 'logo', 'welcome'],
    right: 'admin',
    screen: screenOf('branding'),
  },
  {
    key: 'anti-cheat',
    label: 'Anti-Cheat',
    group: 'team',
    icon: ShieldCheck,
    description: 'What is noted while somebody takes a test',
    keywords: ['proctoring', 'tab', 'paste', 'camera'],
    right: 'admin',
    screen: screenOf('anti-cheat'),
  },
  {
    key: 'email',
    label: 'Email',
    group: 'team',
    icon: Mail,
    description: 'Who writes to candidates, and who reminds them',
    keywords: ['reminder', 'sender', 'reply'],
    right: 'admin',
    screen: screenOf('email'),
  },
  {
    key: 'integrations',
    label: 'Integrations',
    group: 'team',
    icon: Plug,
    description: 'Other systems that hear of results',
    keywords: ['webhook', 'api'],
    right: 'admin',
    screen: lazyView(() => import('../integrations/WebhookSettings.tsx')),
  },
  {
    key: 'retention',
    label: 'Data Retention',
    group: 'team',
    icon: Database,
    description: 'How long candidates’ answers are kept',
    keywords: ['delete', 'privacy', 'gdpr'],
    right: 'admin',
    screen: screenOf('retention'),
  },
]

/**
 * The key of the group is what the panels name in their own group field.
 */
export const settings = {
  groups: [{ key: 'team', label: 'Assessments', hint: 'For the whole team of the assessments' }],
  panels,
  placeholder: 'Search assessment settings',
}
