import type { LauncherConfig } from '#core/launcher/launcherConfig.ts'

export interface ConfigPanelProps {
  config: LauncherConfig
  updateConfig: (change: Partial<LauncherConfig>) => void
}

type GroupName = {
  [Key in keyof LauncherConfig]: LauncherConfig[Key] extends object ? Key : never
}[keyof LauncherConfig]

/** One group of the settings, and how to change a part of it: the launcher takes groups whole. */
export function configGroup<Name extends GroupName>(
  { config, updateConfig }: ConfigPanelProps,
  name: Name,
): [LauncherConfig[Name], (change: Partial<LauncherConfig[Name]>) => void] {
  const group = config[name]
  return [group, (change) => updateConfig({ [name]: { ...group, ...change } })]
}
