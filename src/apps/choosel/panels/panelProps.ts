import type { LauncherConfig } from '#core/launcher/launcherConfig.ts'

export interface ConfigPanelProps {
  config: LauncherConfig
  updateConfig: (change: Partial<LauncherConfig>) => void
}
