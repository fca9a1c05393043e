// @vitest-environment jsdom
import { createClient } from '@supabase/supabase-js'
import { act, renderHook, waitFor } from '@testing-library/react'
import { sign } from 'hono/jwt'
import { expect, it, vi } from 'vitest'
import { connect, supabase } from '#core/data/client.ts'
import { queryClient } from '#core/data/queries.ts'
import { AuthProvider, useAuth } from './AuthProvider.tsx'

it('signs out of this machine also when the backend is out of reach', async () => {
  let unreachable = false
  const user = { id: 'ada', email: 'ada@example.com' }
  const exp = Math.floor(Date.now() / 1000) + 3600
  const access_token = await sign({ sub: user.id, exp }, 'a secret', 'HS256')
  const answer = async (input: RequestInfo | URL) => {
    if (unreachable) throw new TypeError('Failed to fetch')
    return Response.json(
      String(input).includes('/token')
        ? { access_token, refresh_token: 'once', token_type: 'bearer', expires_in: 3600, user }
        : { user_id: user.id, display_name: 'Ada' },
    )
  }
  connect(createClient('http://backend.test', 'key', { global: { fetch: answer } }))
  const { result } = renderHook(useAuth, { wrapper: AuthProvider })
  await act(() => result.current.signIn(user.email, 'secret'))
  await waitFor(() => expect(result.current.profile?.display_name).toBe('Ada'))

  queryClient.setQueryData(['salaries'], ['hers'])
  sessionStorage.setItem('last import', 'hers')
  unreachable = true
  vi.spyOn(console, 'error').mockImplementation(() => {})
  await act(() => result.current.signOut())
  expect(result.current).toMatchObject({ user: null, session: null, profile: null })
  expect((await supabase.auth.getSession()).data.session).toBeNull()
  expect(queryClient.getQueryData(['salaries'])).toBeUndefined()
  expect(sessionStorage.length).toBe(0)
})
