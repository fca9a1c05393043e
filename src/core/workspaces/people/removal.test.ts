import { afterAll, beforeAll, expect, it } from 'vitest'
import {
  openTestBackend,
  type TestBackend,
  type TestUser,
} from '../../../../tests/ground/backend.ts'

let backend: TestBackend
/** Looks after the whole system, as Ada does. */
let root: TestUser
let owner: TestUser
let ada: TestUser
let workspace_id: string

beforeAll(async () => {
  backend = await openTestBackend()
  root = await backend.user('root')
  owner = await backend.user('owner')
  ada = await backend.user('ada')
  workspace_id = await backend.workspace(owner, [
    [root, 'admin'],
    [ada, 'editor'],
  ])
  const roles = [root, ada].map(({ id }) => ({ user_id: id, role: 'super_admin' }))
  await backend.service
    .from('user_roles')
    .upsert(roles, { onConflict: 'user_id,role' })
    .throwOnError()
})
afterAll(() => backend.close())

const of = ({ id }: TestUser) => ({ p_workspace_id: workspace_id, p_user_id: id })

it('ends the role of an administrator who is removed, or says who can end it', async () => {
  const before = async ({ client }: TestUser) => (await client.rpc('before_removal', of(ada))).data
  const url = 'https://hooks.example/in'
  const hook = {
    workspace_id,
    url,
    events: ['email.sent'],
    created_by: ada.id,
    secret: 'x'.repeat(16),
  }
  await backend.service.from('heraldo_webhook_endpoints').insert(hook).throwOnError()
  const known = { stays_guest: false, is_super_admin: true, webhooks: ['hooks.example'] }
  expect(await before(owner)).toEqual({ ...known, ends_role: false, others: ['root'] })
  expect(await before(root)).toMatchObject({ ends_role: true })
  expect(await before(ada)).toBeNull()
  await root.client.rpc('remove_from_workspace', of(ada)).throwOnError()
  expect((await ada.client.rpc('is_super_admin')).data).toBe(false)
  const log = root.client.from('admin_audit_log').select('user_id, entity_id, metadata')
  expect((await log.eq('event_type', 'member_removed')).data).toEqual([
    {
      user_id: root.id,
      entity_id: ada.id,
      metadata: { workspace: 'Test', workspace_id, from: 'editor' },
    },
  ])
})

it('closes the notices of every app to whoever was removed', async () => {
  const bo = await backend.user('bo')
  const place = { workspace_id, user_id: bo.id }
  await backend.service.from('workspace_members').insert({ ...place, role: 'editor' })
  const tables = [
    ['heraldo_notifications', { kind: 'sent', title: 'x' }],
    ['inkseal_notifications', { type: 'signed', title: 'x' }],
    ['crewden_notifications', { title: 'x' }],
  ] as const
  const read = (table: (typeof tables)[number][0]) => bo.client.from(table).select('id')
  for (const [table, row] of tables) {
    const added = backend.service.from(table as 'crewden_notifications').insert({
      ...place,
      ...row,
    } as never)
    await added.throwOnError()
    expect((await read(table)).data, table).toHaveLength(1)
  }
  await owner.client.rpc('remove_from_workspace', of(bo)).throwOnError()
  for (const [table] of tables) expect((await read(table)).data, table).toEqual([])
})
