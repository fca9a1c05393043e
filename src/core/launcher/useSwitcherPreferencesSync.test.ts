// @vitest-environment jsdom
import { createClient } from '@supabase/supabase-js'
import { act, renderHook } from '@testing-library/react'
import { beforeEach, expect, test, vi } from 'vitest'
import { connect } from '#core/data/client.ts'
import { defaultPreferences, type LauncherPreferences } from './launcherPreferences.ts'
import { useSwitcherPreferencesSync } from './useSwitcherPreferencesSync.ts'

vi.mock('#core/session/AuthProvider.tsx', () => ({ useAuth: () => ({ user: { id: 'ada' } }) }))

interface Copy {
  preferences_json: LauncherPreferences
  updated_at: string
}

let stored: Copy | undefined
let writes: LauncherPreferences[]
let unreachable: boolean

connect(
  createClient('http://backend.test', 'key', {
    global: {
      fetch: async (_, init) => {
        if (unreachable) throw new TypeError('Failed to fetch')
        if (init?.method !== 'POST') return Response.json(stored ? [stored] : [])
        stored = JSON.parse(String(init.body)) as Copy
        writes.push(stored.preferences_json)
        return new Response(null, { status: 201 })
      },
    },
  }),
)

beforeEach(() => {
  vi.useFakeTimers()
  localStorage.clear()
  stored = undefined
  writes = []
  unreachable = false
})

const arranged = (changedAt: number, ...favorites: string[]): LauncherPreferences => ({
  ...defaultPreferences,
  cloudSyncEnabled: true,
  changedAt,
  favorites,
})

function openDevice(preferences: LauncherPreferences) {
  const onMerge = vi.fn()
  const { result, rerender } = renderHook(
    (held: LauncherPreferences) =>
      useSwitcherPreferencesSync({ enabled: true, preferences: held, onMerge }),
    { initialProps: preferences },
  )
  const settle = (ms = 0) => act(() => vi.advanceTimersByTimeAsync(ms))
  const change = (next: LauncherPreferences) => {
    rerender(next)
    act(() => result.current.scheduleSync(next))
  }
  return { result, onMerge, settle, change }
}

test('changes that follow quickly end in one write of the last', async () => {
  const device = openDevice(arranged(1, 'a'))
  await device.settle()
  writes = []
  for (const next of [arranged(2, 'b'), arranged(3, 'c'), arranged(4, 'd')]) {
    device.change(next)
    await device.settle(500)
  }
  await device.settle(5000)
  expect(writes.map(({ favorites }) => favorites)).toEqual([['d']])
  expect(device.result.current.syncStatus).toBe('synced')
})

test('a copy that could not be read is never written over', async () => {
  stored = { preferences_json: arranged(50, 'elsewhere'), updated_at: '2027-01-01T00:00:00Z' }
  unreachable = true
  const device = openDevice(arranged(60, 'here'))
  await device.settle(20_000)
  expect(device.result.current.syncStatus).toBe('offline')
  expect(stored.preferences_json.favorites).toEqual(['elsewhere'])

  unreachable = false
  await act(() => device.result.current.syncNow())
  expect(device.onMerge.mock.lastCall?.[0].favorites).toEqual(['here', 'elsewhere'])
  expect(stored.preferences_json.favorites).toEqual(['here', 'elsewhere'])
})
