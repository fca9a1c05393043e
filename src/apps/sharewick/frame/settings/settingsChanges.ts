import { isObject, type JsonObject, readObject } from '#lib/read.ts'
import {
  type EquitySettings,
  equitySettingsDefaults,
  normalizeEquitySettings,
} from './equitySettings.ts'

const settingsKeys = Object.keys(equitySettingsDefaults) as (keyof EquitySettings)[]

/** Only what the patch names, each part complete, ready to be laid over the stored object. */
export function normalizeSettingsPatch(value: unknown): Partial<EquitySettings> {
  const patch = readObject(value)
  const complete = normalizeEquitySettings(patch)
  return Object.fromEntries(
    settingsKeys.filter((key) => patch[key] !== undefined).map((key) => [key, complete[key]]),
  )
}

/** The fields of a patch that differ from the current settings; of a group, only those in it. */
export function changedSettings(
  current: EquitySettings,
  patch: Partial<EquitySettings>,
): JsonObject {
  const differing = (now: object, next: object) =>
    Object.entries(next).filter(([key, value]) => value !== (now as JsonObject)[key])
  return Object.fromEntries(
    differing(current, patch).flatMap(([key, value]) => {
      if (!isObject(value)) return [[key, value]]
      const fields = differing(readObject(current[key as keyof EquitySettings]), value)
      return fields.length > 0 ? [[key, Object.fromEntries(fields)]] : []
    }),
  )
}

/** Lays changes over a stored object as the database does: field by field in the groups. */
export function mergeSettings(stored: JsonObject, changes: JsonObject): JsonObject {
  const isGroup = (key: string) => isObject(equitySettingsDefaults[key as keyof EquitySettings])
  const merged = Object.entries(changes).map(([key, value]) => [
    key,
    isGroup(key) ? { ...readObject(stored[key]), ...readObject(value) } : value,
  ])
  return { ...stored, ...Object.fromEntries(merged) }
}

/** What other features keep beside the settings in the same stored object. */
export function readSettingsMeta(value: unknown): JsonObject {
  return Object.fromEntries(
    Object.entries(readObject(value)).filter(([key]) => !settingsKeys.some((own) => own === key)),
  )
}
