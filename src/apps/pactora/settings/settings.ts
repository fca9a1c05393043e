/*
 * Describes the contract settings to the settings frame: one group, its panels, and the hint in
 * the search field. Each panel carries its title, search words and a screen that is imported
 * lazily, so the pages stay out of the first load.
 */
import { Bell, Building2, ShieldCheck, Workflow } from 'lucide-react'
import type { SettingsPanel } from '#core/frame/settings/settingsPanels.ts'
import { lazyView } from '#core/ui/lazyView.ts'

/**
 * The reset dialog speaks of four pages, so adding or removing a panel here means changing that
 * text too.
 */
const panels: SettingsPanel[] = [
  {
    key: 'general',
    label: 'General',
    group: 'workspace',
    icon: Building2,
    description: 'Name, contract numbers, currency, dates and looks',
    keywords: ['prefix', 'currency', 'language', 'brand', 'logo', 'timezone'],
    screen: lazyView(() => import('./GeneralSettings.tsx')),
  },
  {
    key: 'notifications',
    label: 'Notifications',
    group: 'workspace',
    icon: Bell,
    description: 'What people are written about, and how long before',
    keywords: ['email', 'reminder', 'digest', 'report', 'expiration'],
    screen: lazyView(() => import('./NotificationSettings.tsx')),
  },
  {
    key: 'permissions',
    label: 'Permissions',
    group: 'workspace',
    icon: ShieldCheck,
    description: 'What has to be there before anything is signed, and the log',
    keywords: ['approval', 'signature', 'roles', 'retention', 'audit', 'access'],
    screen: lazyView(() => import('./PermissionSettings.tsx')),
  },
  {
    key: 'workflow',
    label: 'Workflow',
    group: 'workspace',
    icon: Workflow,
    description: 'Who approves, and what happens by itself',
    keywords: ['chain', 'rules', 'automation'],
    screen: lazyView(() => import('./WorkflowSettings.tsx')),
  },
]

/**
 * The group's key is what each panel names in its group field; both have to change together.
 */
export const settings = {
  groups: [{ key: 'workspace', label: 'Workspace', hint: 'For everybody who works on contracts' }],
  panels,
  placeholder: 'Search contract settings',
}
