/*
 * Ties the shared workspace settings to this app's table and usual values, and adds `canChange`,
 * which is true for admins.
 */
import { workspaceSettings } from '#core/frame/settings/workspaceSettings.ts'
import { practiceSettings } from '#lib/legal/practiceSettings.ts'
import { useJuriva } from '../parts/useJuriva.ts'

const settings = workspaceSettings({
  table: 'juriva_settings',
  usual: practiceSettings,
  alsoChanges: ['juriva_events'],
})

export function usePracticeSettings() {
  const { workspaceId, isAdmin } = useJuriva()
  return { ...settings.useSettings(workspaceId), canChange: isAdmin }
}
