import type { ComponentType } from 'react'
import type { SettingsPanel } from '#core/frame/settings/settingsPanels.ts'
import type { Capability } from '../access/capabilities.ts'

export const settingsGroups = [
  { key: 'company', label: 'Company' },
  { key: 'workspace', label: 'Workspace' },
  { key: 'accounting', label: 'Accounting' },
  { key: 'sales', label: 'Sales & purchases' },
  { key: 'banking', label: 'Banking' },
  { key: 'people', label: 'People & security' },
  { key: 'connections', label: 'Automation & integrations' },
  { key: 'data', label: 'Data' },
] as const

/** A page of the settings, as the `panels.ts` of a folder lists it. */
export interface FinancePanel extends Omit<SettingsPanel, 'screen' | 'role' | 'right' | 'group'> {
  group: (typeof settingsGroups)[number]['key']
  /** Who finds it; "settings.view" unless said otherwise. What is a person's own is for everyone. */
  for?: Capability | 'everyone'
  load: () => Promise<{ default: ComponentType }>
}
