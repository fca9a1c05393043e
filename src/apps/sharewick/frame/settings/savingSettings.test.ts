import { afterAll, beforeAll, expect, it } from 'vitest'
import { openTestBackend, type TestBackend } from '../../../../../tests/ground/backend.ts'

let backend: TestBackend
beforeAll(async () => {
  backend = await openTestBackend()
})
afterAll(() => backend.close())

it('keeps the switches of two people, and lets nobody but admins decide who sees what', async () => {
  const ann = await backend.user('ann')
  const ben = await backend.user('ben')
  const workspace = await backend.workspace(ann, [[ben, 'editor']])

  const access = { defaultRole: 'editor' }
  const { data: company, error } = await ann.client.rpc('sharewick_create_company', {
    p_workspace_id: workspace,
    p_company: { name: 'Northwind' },
    p_settings: {
      currency: 'SGD',
      features: { safes: true, board: true },
      note: { a: 1, b: 1 },
      access,
    },
  })
  expect(error).toBeNull()
  expect(company).toMatchObject({ name: 'Northwind', authorized_shares: 10_000_000 })

  const save = (person: typeof ann, patch: object) =>
    person.client.rpc('sharewick_merge_settings', {
      p_company_id: company!.id,
      p_patch: patch as never,
    })
  await Promise.all([
    save(ann, { features: { safes: false } }),
    save(ben, { features: { board: false }, note: { a: 2 } }),
  ])
  const refused = await save(ben, { access: { defaultRole: 'auditor' } })
  expect(refused.error?.code).toBe('42501')

  const { data } = await ann.client.from('sharewick_settings').select('settings').single()
  expect(data?.settings).toEqual({
    currency: 'SGD',
    features: { safes: false, board: false },
    note: { a: 2 },
    access,
  })
})

it('makes no company without its settings, and none where one may only look', async () => {
  const owner = await backend.user('owner')
  const viewer = await backend.user('viewer')
  const workspace = await backend.workspace(owner, [[viewer, 'viewer']])
  const create = (person: typeof owner, settings: unknown) =>
    person.client.rpc('sharewick_create_company', {
      p_workspace_id: workspace,
      p_company: { name: 'Half' },
      p_settings: settings as never,
    })
  expect((await create(owner, ['no object'])).error).not.toBeNull()
  expect((await create(viewer, {})).error?.code).toBe('42501')
  const { data } = await owner.client.from('sharewick_companies').select().eq('name', 'Half')
  expect(data).toEqual([])

  const own = await viewer.client.rpc('sharewick_create_company', {
    p_company: { name: 'Whole' },
    p_settings: {},
  })
  const { data: workspaces } = await viewer.client.from('workspaces').select('name')
  expect([own.error, workspaces]).toEqual([null, [{ name: 'Test' }, { name: 'Whole' }]])
})
