// @vitest-environment jsdom
import { createClient } from '@supabase/supabase-js'
import { QueryClientProvider } from '@tanstack/react-query'
import { act, renderHook, waitFor } from '@testing-library/react'
import { afterAll, beforeAll, expect, it, vi } from 'vitest'
import { connect } from '#core/data/client.ts'
import { queryClient } from '#core/data/queries.ts'
import { toast } from '#core/ui/toast.tsx'
import {
  openTestBackend,
  type TestBackend,
  type TestUser,
} from '../../../../tests/ground/backend.ts'
import { useEditorShortcuts } from './useEditorShortcuts.ts'

let signedIn: { id: string } | null = null
vi.mock('#core/session/AuthProvider.tsx', () => ({ useAuth: () => ({ user: signedIn }) }))

let backend: TestBackend
let ann: TestUser
let ben: TestUser
beforeAll(async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  backend = await openTestBackend()
  ann = await backend.user('ann')
  ben = await backend.user('ben')
})
afterAll(() => backend.close())

const keys = (key: string) => ({ key, modifiers: { mod: true, shift: false, alt: false } })
const preferencesOf = async ({ client }: TestUser) =>
  (await client.from('user_preferences').select('preferences')).data?.[0]?.preferences

it('keeps each person’s keys beside the other apps’ preferences, and gives a failed change back', async () => {
  const { result, rerender } = renderHook(() => useEditorShortcuts(), {
    wrapper: ({ children }) => (
      <QueryClientProvider client={queryClient}>{children}</QueryClientProvider>
    ),
  })
  const enter = async (who: TestUser) => {
    connect(who.client)
    signedIn = who
    rerender()
    await waitFor(() => expect(result.current.isLoading).toBe(false))
  }
  const bold = () => result.current.getShortcut('bold')?.key

  await ann.client.rpc('merge_user_preferences', { p_patch: { onboarding: 3 } })
  await enter(ann)
  const binding = { ...keys('j'), label: 'J', modifiers: { ...keys('j').modifiers, ctrl: true } }
  await act(() => result.current.updateShortcut('bold', binding))
  expect(bold()).toBe('j')
  expect(await preferencesOf(ann)).toEqual({
    onboarding: 3,
    keyboardShortcuts: { bold: keys('j') },
  })

  await ben.client.from('user_preferences').delete().eq('user_id', ben.id)
  await enter(ben)
  expect([bold(), result.current.isCustomized('bold')]).toEqual(['b', false])
  await act(() => result.current.updateShortcut('italic', keys('y')))
  expect(await preferencesOf(ben)).toEqual({ keyboardShortcuts: { italic: keys('y') } })

  await enter(ann)
  const failed = vi.spyOn(toast, 'error')
  vi.spyOn(console, 'error').mockImplementation(() => {})
  connect(createClient('http://backend.test', 'key', { global: { fetch: () => Promise.reject() } }))
  await act(() => result.current.resetShortcut('bold'))
  expect([bold(), failed.mock.calls]).toEqual(['j', [['Failed to save shortcut']]])
  connect(ann.client)
  await act(() => result.current.resetAllShortcuts())
  expect(bold()).toBe('b')
  expect(await preferencesOf(ann)).toEqual({ onboarding: 3, keyboardShortcuts: {} })
})
