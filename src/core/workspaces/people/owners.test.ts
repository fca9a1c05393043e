import { afterAll, beforeAll, expect, it } from 'vitest'
import {
  openTestBackend,
  type TestBackend,
  type TestUser,
} from '../../../../tests/ground/backend.ts'

let backend: TestBackend
beforeAll(async () => {
  backend = await openTestBackend()
})
afterAll(() => backend.close())

it('hands a workspace over to another owner, and keeps one', async () => {
  const [founder, heir] = [await backend.user('founder'), await backend.user('heir')]
  const id = await backend.workspace(founder, [[heir, 'admin']])
  const give = async (by: TestUser, to: TestUser, role: string) => {
    const members = by.client.from('workspace_members').update({ role })
    const { data, error } = await members.match({ workspace_id: id, user_id: to.id }).select('role')
    return error?.message ?? data?.[0]?.role
  }
  expect(await give(heir, heir, 'owner')).toMatch('Only an owner')
  expect(await give(founder, heir, 'owner')).toBe('owner')
  expect(await give(heir, founder, 'viewer')).toBe('viewer')
  expect(await give(heir, heir, 'admin')).toMatch('at least one owner')
})
