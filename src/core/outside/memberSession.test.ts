// @vitest-environment jsdom
import { beforeEach, expect, it, vi } from 'vitest'
import { memberSession } from './memberSession.ts'

const getSession = vi.fn(async () => ({ data: { session: { access_token: 'renewed' } } }))
vi.mock('#core/data/client.ts', () => ({ connect: () => {}, supabase: { auth: { getSession } } }))

const keep = (secondsLeft: number) =>
  localStorage.setItem(
    'sb-127-auth-token',
    JSON.stringify({ access_token: 'held', expires_at: Date.now() / 1000 + secondsLeft }),
  )

beforeEach(() => localStorage.clear())

it('knows a colleague also once their session has run out, and troubles no customer', async () => {
  expect(await memberSession()).toBeUndefined()
  keep(600)
  expect(await memberSession()).toBe('held')
  expect(getSession).not.toHaveBeenCalled()
  keep(-600)
  expect(await memberSession()).toBe('renewed')
})
