import { useEffect } from 'react'
import { deviceRecord, useDeviceRecord } from '#core/data/deviceRecord.ts'
import { ownKey } from '#core/session/userOnDevice.ts'
import { readObject } from '#lib/read.ts'
import { DEFAULT_SETTINGS, type ProseloSettings } from '#lib/writing/settings.ts'

export const proseloSettings = deviceRecord<ProseloSettings>({
  key: () => ownKey('proselo-settings'),
  read: (stored) => ({ ...DEFAULT_SETTINGS, ...readObject(stored) }),
  onLoadFailure: (error) => console.warn('Failed to load Proselo settings:', error),
  onSaveFailure: (error) => console.warn('Failed to save Proselo settings:', error),
})

const { get, set } = proseloSettings
const updateSettings = (changed: Partial<ProseloSettings>) => set({ ...get(), ...changed })
const updateEnabledChecks = (changed: ProseloSettings['enabledChecks']) =>
  updateSettings({ enabledChecks: { ...get().enabledChecks, ...changed } })
const resetToDefaults = () => set(DEFAULT_SETTINGS)

/** How this person wants texts to be checked, in the checker and in every editor. */
export function useProseloSettings() {
  const settings = useDeviceRecord(proseloSettings)
  // The record is stored whole from the first use on.
  useEffect(() => set(get()), [])
  return { settings, updateSettings, updateEnabledChecks, resetToDefaults, DEFAULT_SETTINGS }
}
