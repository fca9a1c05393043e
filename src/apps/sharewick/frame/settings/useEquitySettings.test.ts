// @vitest-environment jsdom
import { createClient } from '@supabase/supabase-js'
import { QueryClientProvider } from '@tanstack/react-query'
import { act, renderHook, waitFor } from '@testing-library/react'
import { createElement, type ReactNode } from 'react'
import { beforeEach, expect, it } from 'vitest'
import { connect } from '#core/data/client.ts'
import { queryClient } from '#core/data/queries.ts'
import { mergeSettings } from './settingsChanges.ts'
import { useEquitySettings } from './useEquitySettings.ts'

/** The row as the database holds it. */
let stored: Record<string, unknown>
let refusesSaves: boolean

async function answer(url: RequestInfo | URL, init?: RequestInit): Promise<Response> {
  if (String(url).endsWith('sharewick_read_settings')) return Response.json([{ settings: stored }])
  if (refusesSaves) return Response.json({ code: '42501', message: 'No.' }, { status: 403 })
  stored = mergeSettings(stored, JSON.parse(String(init?.body)).p_patch)
  return Response.json({ settings: stored })
}

connect(createClient('http://backend.test', 'key', { global: { fetch: answer } }))

beforeEach(() => {
  queryClient.clear()
  stored = { currency: 'EUR', demo: true, features: { board: false } }
  refusesSaves = false
})

const open = () =>
  renderHook(() => useEquitySettings('company'), {
    wrapper: ({ children }: { children: ReactNode }) =>
      createElement(QueryClientProvider, { client: queryClient }, children),
  }).result

it('saves only what changes, so that the changes of others stay', async () => {
  const hook = open()
  await waitFor(() => expect(hook.current.settings.currency).toBe('EUR'))
  expect(hook.current.isDemoCompany).toBe(true)
  const { features } = hook.current.settings
  stored = { currency: 'GBP', demo: true, features: { board: false, portal: false }, access: {} }
  await act(async () => {
    const { updateSettings, updateMeta } = hook.current
    await Promise.all([
      updateSettings({ display: { compactNumbers: true } }),
      updateSettings({ display: { compactNumbers: false } }),
      updateSettings({ features: { ...features, safes: false } }),
      updateMeta({ note: 'kept' }),
    ])
  })
  expect(stored).toEqual({
    currency: 'GBP',
    demo: true,
    features: { board: false, portal: false, safes: false },
    access: {},
    display: { compactNumbers: false },
    note: 'kept',
  })
  await waitFor(() => expect(hook.current.settings.currency).toBe('GBP'))
})

it('never saves over settings that it has not read, and goes on reading them', async () => {
  const hook = open()
  const before = stored
  const { updateSettings, settings } = hook.current
  await expect(updateSettings(settings)).rejects.toThrow(/not been loaded/)
  expect(stored).toBe(before)
  await waitFor(() => expect(hook.current.settings.currency).toBe('EUR'))
})

it('takes a change back when the backend refuses it', async () => {
  const hook = open()
  await waitFor(() => expect(hook.current.isFeatureEnabled('board')).toBe(false))
  refusesSaves = true
  const features = { ...hook.current.settings.features, board: true }
  await act(() => expect(hook.current.updateSettings({ features })).rejects.toThrow('No.'))
  await waitFor(() => expect(hook.current.isFeatureEnabled('board')).toBe(false))
})
