import { expect, test } from 'vitest'
import { arrange, recordLaunch } from './arrange.ts'
import { FOLDER_LIMIT, type LauncherFolder } from './folders.ts'
import { defaultConfig, hasSettings } from './launcherConfig.ts'
import {
  completePreferences,
  defaultPreferences,
  type LauncherPreferences,
} from './launcherPreferences.ts'
import { mergeCloudCopy } from './mergeCloudCopy.ts'

const folder = (id: string): LauncherFolder => ({ id, name: id, icon: '', color: '', appIds: [] })

test('preferences from an older version gain what was added since, and lose nothing', () => {
  const stored = {
    favorites: ['sharewick'],
    later: 'kept',
    config: { animationsEnabled: false, backgroundConfig: { style: 'mesh' } },
    folders: [folder('a'), { id: 'broken' }],
    collections: 'broken',
  }
  expect(completePreferences(stored)).toEqual({
    ...defaultPreferences,
    favorites: ['sharewick'],
    later: 'kept',
    folders: [folder('a')],
    config: {
      ...defaultConfig,
      animationsEnabled: false,
      backgroundConfig: { ...defaultConfig.backgroundConfig, style: 'mesh' },
    },
  })
})

test('settings that were reset are known as the standard ones after a restart too', () => {
  const { backgroundConfig } = defaultConfig
  const blurred = { backgroundConfig: { ...backgroundConfig, backdropBlur: 'heavy' as const } }
  const changed = arrange.updateConfig(blurred)(defaultPreferences)
  const restart = (preferences: LauncherPreferences) =>
    completePreferences(JSON.parse(JSON.stringify(preferences))).config
  expect(hasSettings(restart(changed), defaultConfig)).toBe(false)
  expect(hasSettings(restart(arrange.updateConfig(defaultConfig)(changed)), defaultConfig)).toBe(
    true,
  )
})

test('a ninth folder is not made', () => {
  let preferences = defaultPreferences
  for (let i = 0; i <= FOLDER_LIMIT; i++)
    preferences = arrange.createFolder(folder(''))(preferences)
  expect(preferences.folders).toHaveLength(FOLDER_LIMIT)
})

const made = (changedAt: number, name: string): LauncherPreferences => ({
  ...defaultPreferences,
  changedAt,
  favorites: [name],
  folders: [folder(name)],
})

test.each([
  ['a device that was never arranged takes the cloud copy', 0, 50, 0, ['cloud'], 50],
  ['a copy that someone else changed is taken over', 40, 50, 40, ['cloud'], 50],
  ['what was changed here since stays', 60, 40, 40, ['local'], 60],
  ['both changed, the cloud later', 50, 60, 40, ['cloud', 'local'], 61],
  ['both changed, this device later', 60, 50, 40, ['local', 'cloud'], 61],
  ['arranged before it ever met the cloud', 60, 50, 0, ['local', 'cloud'], 61],
])('%s', (_, local, cloud, common, names, changedAt) => {
  const merged = mergeCloudCopy(made(local, 'local'), made(cloud, 'cloud'), common)
  expect(merged.favorites).toEqual(names)
  expect(merged.folders.map(({ name }) => name)).toEqual(names)
  expect(merged.changedAt).toBe(changedAt)
})

test('apps opened here are counted in an arrangement that nobody changed', () => {
  const cloud = recordLaunch('sharewick', 2)(recordLaunch('fiscora', 1)(made(40, 'same')))
  const local = recordLaunch('jotwell', 8)(recordLaunch('fiscora', 9)(made(40, 'same')))
  expect(mergeCloudCopy(local, cloud, 40).analytics.appUsage).toEqual({
    fiscora: { count: 1, lastUsed: 9 },
    jotwell: { count: 1, lastUsed: 8 },
    sharewick: { count: 1, lastUsed: 2 },
  })
})
