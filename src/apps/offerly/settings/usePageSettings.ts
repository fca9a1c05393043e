/*
 * Gives components the page settings of the current workspace as plain text, with a way to save
 * them. One definition at module level serves every caller of the hook.
 */
import { workspaceSettings } from '#core/frame/settings/workspaceSettings.ts'
import { useOfferly } from '../parts/useOfferly.ts'

type SettingKey = 'page.company' | 'page.accent' | 'page.footer'

const settings = workspaceSettings({ table: 'offerly_settings', success: 'Settings saved' })

/** How the pages look to visitors. */
export function usePageSettings() {
  const { workspaceId, canEdit } = useOfferly()
  const { query, getSetting, setSetting } = settings.useSettings(workspaceId)
  return {
    query,
    canChange: canEdit && Boolean(workspaceId),
    // An unset setting reads as an empty string, so callers never meet null or undefined.
    textOf: (key: SettingKey) => String(getSetting(key) ?? ''),
    save: (key: SettingKey, value: string) => setSetting(key, value),
  }
}
