// @vitest-environment jsdom
import { QueryClientProvider } from '@tanstack/react-query'
import { act, renderHook, waitFor } from '@testing-library/react'
import { createElement, type ReactNode } from 'react'
import { afterAll, beforeAll, expect, it, vi } from 'vitest'
import { connect } from '#core/data/client.ts'
import { queryClient } from '#core/data/queries.ts'
import {
  openTestBackend,
  type TestBackend,
  type TestUser,
} from '../../../../tests/ground/backend.ts'
import { profileSlug, useCompanyPublicProfile } from './publicProfile.ts'

let backend: TestBackend
let ann: TestUser
vi.mock('#core/session/AuthProvider.tsx', () => ({ useAuth: () => ({ user: { id: ann.id } }) }))

beforeAll(async () => {
  backend = await openTestBackend()
  ann = await backend.user('ann')
  connect(ann.client)
})
afterAll(() => backend.close())

const open = (companyId: string, name: string) =>
  renderHook(() => useCompanyPublicProfile(companyId, name), {
    wrapper: ({ children }: { children: ReactNode }) =>
      createElement(QueryClientProvider, { client: queryClient }, children),
  }).result

it('keeps one profile per company and one company per address', async () => {
  const workspaceId = await backend.workspace(ann)
  const first = open(await backend.company(ann, workspaceId), 'Café Noé')
  await waitFor(() => expect(first.current.isLoading).toBe(false))
  await act(() => first.current.saveProfile({ headline: 'Coffee' }))
  await waitFor(() => expect(first.current.profile?.slug).toBe('cafe-noe'))
  const { id } = first.current.profile!
  await act(() => first.current.saveProfile({ is_published: true }))
  await waitFor(() => expect(first.current.profile).toMatchObject({ id, is_published: true }))

  const second = open(await backend.company(ann, workspaceId), 'CAFE NOE')
  await waitFor(() => expect(second.current.isLoading).toBe(false))
  await expect(second.current.saveProfile({})).rejects.toThrow(
    'That URL is taken — pick another slug',
  )
})

it('shows strangers what is published, and lets the company decide who follows it', async () => {
  const companyId = await backend.company(ann, await backend.workspace(ann))
  const hook = open(companyId, 'Acme')
  await waitFor(() => expect(hook.current.isLoading).toBe(false))
  const visitor = backend.client()
  const read = async () => (await visitor.rpc('sharewick_public_profile', { p_slug: 'acme' })).data
  await act(() => hook.current.saveProfile({ headline: 'Anvils' }))
  expect(await read()).toEqual([])
  await waitFor(() => expect(hook.current.profile).toBeTruthy())
  await act(() => hook.current.saveProfile({ is_published: true }))
  expect(await read()).toEqual([
    { slug: 'acme', company_name: 'Northwind', headline: 'Anvils', about: null, website: null },
  ])

  const [dan, eve] = [await backend.user('dan'), await backend.user('eve')]
  const ask = async ({ client }: TestUser) =>
    (await client.rpc('sharewick_request_follow', { p_slug: 'acme' })).data
  expect([await ask(dan), await ask(eve)]).toEqual(['pending', 'pending'])
  await act(() => queryClient.invalidateQueries())
  await waitFor(() => expect(hook.current.pendingCount).toBe(2))
  const [latest, earlier] = hook.current.followers
  expect(latest).toMatchObject({ name: 'eve', email: eve.email })

  const { error } = await eve.client.rpc('sharewick_approve_follower', {
    p_follower_id: latest!.id,
  })
  expect(error?.code).toBe('42501')
  await act(() => hook.current.approveFollower(latest!))
  await act(() => hook.current.declineFollower(earlier!.id))
  expect([await ask(dan), await ask(eve)]).toEqual(['declined', 'approved'])
  await waitFor(() => expect(hook.current.pendingCount).toBe(0))
})

it.each([
  ['Müller & Söhne GmbH', 'muller-sohne-gmbh'],
  ['شركة', ''],
])('turns %s into an address', (name, slug) => {
  expect(profileSlug(name)).toBe(slug)
})
