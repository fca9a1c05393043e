import { afterAll, beforeAll, expect, it } from 'vitest'
import { openTestBackend, type TestBackend, type TestClient } from '../tests/ground/backend.ts'

let backend: TestBackend
let member: TestClient
beforeAll(async () => {
  backend = await openTestBackend()
  member = (await backend.user('ann')).client
})
afterAll(() => backend.close())

/** Each of these once held everyone up for seconds, signed in or not. */
const many = (count: number, filter: string) => Array.from({ length: count }, () => filter).join()
const nested = (depth: number): string =>
  depth === 0
    ? 'id'
    : `sharewick_companies!inner(id,sharewick_shareholders!inner(id,${nested(depth - 1)}))`
const text = 'x'.repeat(41_000_000)

it.each<[string, number, (client: TestClient) => PromiseLike<{ status: number }>]>([
  [
    'a regular expression',
    400,
    (client) => client.from('app_settings').select().filter('key', 'match', '(a?){99}a{99}'),
  ],
  [
    'thousands of filters',
    400,
    (client) => client.from('app_settings').select().or(many(3000, 'key.eq.a')),
  ],
  ['records nested without end', 400, (client) => client.from('workspaces').select(nested(4))],
  [
    'the same record again and again',
    400,
    (client) => client.from('workspaces').select(many(100, 'sharewick_companies(id)')),
  ],
  ['a huge row', 413, (client) => client.from('app_settings').insert({ key: text, value: 1 })],
  ['huge arguments', 413, (client) => client.rpc('accept_workspace_invitation', { p_token: text })],
])('refuses %s', async (_what, status, ask) => {
  for (const client of [backend.client(), member]) {
    expect(await ask(client)).toMatchObject({ status })
  }
})

it('refuses arguments that would make a hundred thousand rows', async () => {
  const lists = Array.from({ length: 100_000 }, () => ({}))
  const settings = { p_patch: { lists } }
  expect(await member.rpc('merge_user_preferences', settings)).toMatchObject({ status: 400 })
})

it('changes thousands of rows in steps alone, and none of them otherwise', async () => {
  const keeper = await backend.user('keeper')
  const workspace_id = await backend.workspace(keeper)
  const tags = () => keeper.client.from('tags')
  const some = (from: number, count: number) =>
    Array.from({ length: count }, (_, i) => ({ workspace_id, name: `Tag ${from + i}` }))
  expect(await tags().insert(some(0, 5001))).toMatchObject({ status: 400 })
  expect((await tags().insert(some(0, 4000))).error).toBeNull()
  expect((await tags().insert(some(4000, 1001))).error).toBeNull()
  const all = () => tags().delete({ count: 'exact' }).eq('workspace_id', workspace_id)
  expect(await all()).toMatchObject({
    status: 400,
    error: { details: expect.stringContaining('5000') },
  })
  expect(await tags().delete({ count: 'exact' }).eq('name', 'Tag 0')).toMatchObject({ count: 1 })
  expect(await all()).toMatchObject({ count: 5000 })
})

it('ends what takes too long for others, in a row or in what follows from it, and keeps nothing of it', async () => {
  const owner = await backend.user('owner')
  const workspace_id = await backend.workspace(owner)
  const { engine } = backend.context
  const slow = (when: string) =>
    engine.asOwner((db) =>
      db.exec(`set app.patience = '4 seconds';
        create or replace function app.rest() returns trigger language plpgsql as 'begin perform pg_sleep(0.5); return new; end';
        create or replace trigger a_slow_one ${when} insert on crewden_departments for each row execute function app.rest()`),
    )
  const departments = owner.client.from('crewden_departments')
  const some = (count: number) =>
    Array.from({ length: count }, (_, i) => ({ workspace_id, name: `Team ${i}` }))
  for (const when of ['before', 'after']) {
    await slow(when)
    expect(await departments.insert(some(200))).toMatchObject({ error: { code: '57014' } })
  }
  expect((await departments.insert(some(2))).error).toBeNull()
  expect((await departments.select('id')).data).toHaveLength(2)
  await engine.asOwner((db) => db.exec(`set app.patience = '1 min'`))
})

it('takes from visitors only as much for a function as a form of theirs holds', async () => {
  const send = async (client: TestClient) =>
    (await client.functions.invoke('send-welcome-email', { body: { text } })).error?.context.status
  expect([await send(backend.client()), await send(member)]).toEqual([413, undefined])
})

it('watches no rows by thousands of patterns', async () => {
  for (const filter of [many(6000, 'name=like.%a%b%'), 'name=match.(a?){99}a{99}']) {
    const wish = { event: '*', schema: 'public', table: 'sharewick_companies', filter } as const
    const channel = member.channel(filter.slice(0, 20)).on('postgres_changes', wish, () => {})
    const reply = new Promise((done) => channel.on('system', {}, done))
    channel.subscribe()
    expect(await reply).toMatchObject({ status: 'error' })
    await member.removeAllChannels()
  }
})

it('keeps a text whose parts lie in each other by the thousand, without copying each with all within', async () => {
  const writer = await backend.user('ben')
  const workspace_id = await backend.workspace(writer)
  const nested = `${'{"attrs":'.repeat(3000)}1${'}'.repeat(3000)}`
  const content = Array.from({ length: 60 }, () => JSON.parse(nested))
  const document = { workspace_id, title: 'Deep', content }
  expect((await writer.client.from('scrivana_documents').insert(document)).error).toBeNull()
})

it('writes no part that lies thousands of levels deep, which took minutes', async () => {
  const writer = await backend.user('cleo')
  const workspace_id = await backend.workspace(writer)
  const add = <T extends 'workstep_projects' | 'workstep_tasks'>(table: T, row: object) =>
    writer.client
      .from(table)
      .insert(row as never)
      .select('id')
      .single()
      .throwOnError()
  const project = await add('workstep_projects', { workspace_id, name: 'House' })
  const p_scope = project.data!.id
  const task = await add('workstep_tasks', { workspace_id, project_id: p_scope, title: 'Roof' })
  const p_change = { changed: { [task.data!.id]: { [`field_values${'.a'.repeat(20_000)}`]: 1 } } }
  const change = { p_list: 'workstep_tasks', p_scope, p_change, p_change_id: crypto.randomUUID() }
  const answer = await writer.client.rpc('change_kept_rows', { ...change, p_author: writer.id })
  expect(answer.error?.code).toBe('PT422')
})
