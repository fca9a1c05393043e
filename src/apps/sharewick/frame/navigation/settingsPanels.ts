import {
  type SettingsGroup as SettingsGroupDef,
  searchPanels,
} from '#core/frame/settings/settingsPanels.ts'

export const settingsGroups = [
  { key: 'company', label: 'Company' },
  { key: 'equity', label: 'Equity' },
  { key: 'app', label: 'App' },
  { key: 'platform', label: 'Platform', hint: 'For every workspace' },
] as const satisfies readonly SettingsGroupDef[]
type SettingsGroup = (typeof settingsGroups)[number]['key']

export interface SettingsPanelDef {
  key: string
  label: string
  group: SettingsGroup
  description: string
  /** Other words that people search for, in lower case. */
  keywords?: readonly string[]
}

/** Every panel of the settings page, in the order of its list. */
export const settingsPanels = [
  {
    key: 'company-profile',
    label: 'Company profile',
    group: 'company',
    description: 'Name, jurisdiction, incorporation and share figures.',
    keywords: ['authorized shares', 'option pool', 'esop', 'par value', 'legal name', 'founded'],
  },
  {
    key: 'region',
    label: 'Region & formats',
    group: 'company',
    description: 'Currency, dates, numbers and the words your region uses.',
    keywords: ['currency', 'date format', 'locale', 'language', 'country', 'lakh', 'crore'],
  },
  {
    key: 'people',
    label: 'People & Access',
    group: 'company',
    description:
      'Invite people to this company — auditors, investors, employees — and choose what each of them can see.',
    keywords: ['invite', 'member', 'role', 'permission', 'auditor', 'investor', 'employee'],
  },
  {
    key: 'companies',
    label: 'Companies',
    group: 'company',
    description: 'All companies of this workspace.',
    keywords: ['add company', 'delete company', 'sample', 'demo', 'switch'],
  },
  {
    key: 'features',
    label: 'Features',
    group: 'equity',
    description: 'The parts of the product that this company uses.',
    keywords: ['module', 'enable', 'disable', 'switch', 'hide'],
  },
  {
    key: 'modules',
    label: 'Defaults',
    group: 'equity',
    description: 'What new records and models start with.',
    keywords: ['waterfall', 'exit', 'escrow', 'safe', 'discount', 'board', 'snapshot', 'tax'],
  },
  {
    key: 'templates',
    label: 'Grant agreements',
    group: 'equity',
    description: 'The agreement template, its signer and valuation reminders.',
    keywords: ['template', 'signature', 'signer', 'board', '409a', 'expiry'],
  },
  {
    key: 'portal',
    label: 'Portal',
    group: 'equity',
    description: 'What investors and employees see through their links.',
    keywords: ['investor', 'employee', 'share link', 'invite'],
  },
  {
    key: 'notifications',
    label: 'Notifications',
    group: 'app',
    description: 'What Sharewick tells you about, and how.',
    keywords: ['alert', 'reminder', 'email'],
  },
  {
    key: 'appearance',
    label: 'Appearance',
    group: 'app',
    description: 'Theme and how figures are shown.',
    keywords: ['dark mode', 'light mode', 'display', 'compact numbers'],
  },
  {
    key: 'about',
    label: 'About Sharewick',
    group: 'app',
    description: 'Version, updates, and quick references.',
    keywords: ['version', 'update', 'shortcuts', 'help', "what's new"],
  },
  {
    key: 'learning-certificate',
    label: 'Learning certificate',
    group: 'platform',
    description: 'The name, signer and colour on certificates.',
    keywords: ['course', 'branding', 'seal'],
  },
] as const satisfies readonly SettingsPanelDef[]

export type SettingsPanelKey = (typeof settingsPanels)[number]['key']
export type SettingsPanel = SettingsPanelDef & { key: SettingsPanelKey }

export const findSettingsPanel = (key: string | undefined): SettingsPanel | undefined =>
  settingsPanels.find((panel) => panel.key === key)

/** The panels that match, best first; panels of equal score keep their order. */
export const searchSettingsPanels = (query: string): SettingsPanel[] =>
  searchPanels<SettingsPanel>(settingsPanels, query)

/** Keys of older links. Whatever else they named now stands under the companies. */
export function mapLegacySettingsKey(key: string): SettingsPanelKey {
  if (key === 'display') return 'appearance'
  const kept = ['region', 'features', 'modules', 'templates', 'notifications', 'about'] as const
  return kept.find((panel) => panel === key) ?? 'companies'
}

/** The panel that an address names, or nothing when it names none. */
export function resolveSettingsPanelKey(key: string | undefined): SettingsPanelKey | undefined {
  if (!key) return undefined
  const panel = findSettingsPanel(key)?.key ?? mapLegacySettingsKey(key)
  return panel === 'companies' && key !== 'companies' ? undefined : panel
}
