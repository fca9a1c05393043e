import type { SupabaseClient } from '@supabase/supabase-js'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { openTestBackend, type TestBackend, type TestPeople } from '../../tests/ground/backend.ts'
import { hubOf } from './hub.ts'

let backend: TestBackend
let people: TestPeople
let workspaceId: string
beforeAll(async () => {
  backend = await openTestBackend()
  ;({ people, workspaceId } = await backend.people())
})
afterAll(async () => {
  for (const { client } of Object.values(people)) await client.removeAllChannels()
  await backend.close()
})

type Channel = ReturnType<SupabaseClient['channel']>
const subscribed = (channel: Channel) =>
  new Promise<string>((done) =>
    channel.subscribe((status, error) => done(error ? `${status}: ${error.message}` : status)),
  )
const sql = (text: string, params?: unknown[]) =>
  backend.context.engine.asOwner((db) => db.query<{ id: string }>(text, params))
/** A busy machine takes its time. */
const waitFor = (check: () => void) => vi.waitFor(check, 15_000)

const addCompany = async (name: string) =>
  (
    await sql('insert into sharewick_companies (workspace_id, name) values ($1, $2) returning id', [
      workspaceId,
      name,
    ])
  ).rows[0]!.id

test('row changes reach those who may read the row, in order', async () => {
  const heard: Record<string, unknown[]> = {
    owner: [],
    viewer: [],
    stranger: [],
    filtered: [],
    guess: [],
  }
  const listen = async (who: 'owner' | 'viewer' | 'stranger', name: string, filter?: string) => {
    const channel = people[who].client
      .channel(`companies-${name}`)
      .on(
        'postgres_changes',
        { event: '*', schema: 'public', table: 'sharewick_companies', filter },
        (change) => heard[name]!.push([change.eventType, change.new, change.old]),
      )
    expect(await subscribed(channel)).toBe('SUBSCRIBED')
  }
  await listen('owner', 'owner', `workspace_id=eq.${workspaceId}`)
  await listen('viewer', 'viewer')
  await listen('stranger', 'stranger')
  await listen('stranger', 'guess', 'name=eq.Alpha')
  await listen('viewer', 'filtered', 'name=in.("Beta, Inc.",Gamma),id=not.is.null')

  const id = await addCompany('Alpha')
  // A row is read as it is when its change is told.
  await waitFor(() => expect(heard.owner).toHaveLength(1))
  await sql("update sharewick_companies set name = 'Beta, Inc.' where id = $1", [id])
  await waitFor(() => expect(heard.filtered).toHaveLength(1))
  await sql('delete from sharewick_companies where id = $1', [id])
  await waitFor(() =>
    expect(Object.values(heard).map((all) => all.length)).toEqual([3, 3, 0, 2, 0]),
  )

  expect(heard.owner).toMatchObject([
    ['INSERT', { id, workspace_id: workspaceId }, {}],
    ['UPDATE', { id, name: 'Beta, Inc.' }, { id }],
    ['DELETE', {}, { id }],
  ])
  expect(heard.filtered).toMatchObject([
    ['UPDATE', { id }, { id }],
    ['DELETE', {}, { id }],
  ])
})

test('whoever gets another role hears of it before their channels begin anew', async () => {
  const { client, id } = people.viewer
  let heard = 0
  const joined = vi.fn()
  const filter = `scope_id=eq.${id}`
  client
    .channel('own-access')
    .on(
      'postgres_changes',
      { event: 'INSERT', schema: 'public', table: 'kept_changes', filter },
      () => heard++,
    )
    .subscribe((status) => status === 'SUBSCRIBED' && joined())
  await waitFor(() => expect(joined).toHaveBeenCalledTimes(1))
  for (const [times, role] of ['editor', 'viewer'].entries()) {
    await sql('update workspace_members set role = $1 where user_id = $2 and workspace_id = $3', [
      role,
      id,
      workspaceId,
    ])
    await waitFor(() => expect(joined).toHaveBeenCalledTimes(times + 2))
    expect(heard).toBe(times + 1)
  }
})

test('rows without an id of their own are told when they go, with the changes beside them', async () => {
  await sql(`create table public.labels (name text primary key, colour text)`)
  await sql(`grant select on public.labels to authenticated`)
  await sql(`select app.announce('public.labels')`)
  await sql(`insert into labels values ('old', 'red'), ('kept', 'red')`)
  const heard: unknown[] = []
  const channel = people.owner.client
    .channel('labels')
    .on('postgres_changes', { event: '*', schema: 'public', table: 'labels' }, (change) =>
      heard.push([change.eventType, change.old]),
    )
  expect(await subscribed(channel)).toBe('SUBSCRIBED')
  await backend.context.engine.asOwner((db) =>
    db.exec(`delete from labels where name = 'old'; update labels set colour = 'blue'`),
  )
  await waitFor(() => expect(heard).toHaveLength(2))
  expect(heard).toEqual([
    ['DELETE', { name: 'old' }],
    ['UPDATE', { name: 'kept' }],
  ])
})

test('nobody finds out the ids of a removed row by asking for a range', async () => {
  const heard: Record<string, number> = { below: 0, above: 0, known: 0, wrong: 0 }
  const listen = async (name: string, filter: string) => {
    const channel = people.viewer.client
      .channel(`guess-${name}`)
      .on(
        'postgres_changes',
        { event: 'DELETE', schema: 'public', table: 'sharewick_companies', filter },
        () => {
          heard[name]! += 1
        },
      )
    expect(await subscribed(channel)).toBe('SUBSCRIBED')
  }
  await listen('below', `workspace_id=lt.${workspaceId}`)
  await listen('above', `workspace_id=gte.${workspaceId}`)
  await listen('known', `workspace_id=eq.${workspaceId}`)
  await listen('wrong', `workspace_id=eq.${people.owner.id}`)
  await sql('delete from sharewick_companies where id = $1', [await addCompany('Secret')])
  await waitFor(() => expect(heard).toEqual({ below: 1, above: 1, known: 1, wrong: 0 }))
})

test('a filter compares values as their column has them', async () => {
  const titles: unknown[] = []
  const channel = people.owner.client.channel('unread').on(
    'postgres_changes',
    {
      event: 'INSERT',
      schema: 'public',
      table: 'sharewick_notifications',
      filter: 'is_read=eq.false,triggered_at=gt.2020-01-01,title=not.like.Old%',
    },
    (change) => titles.push(change.new.title),
  )
  expect(await subscribed(channel)).toBe('SUBSCRIBED')
  const companyId = await addCompany('Delta')
  for (const [title, isRead] of Object.entries({ Read: true, 'Old one': false, New: false })) {
    await sql(
      "insert into sharewick_notifications (company_id, type, title, is_read) values ($1, 'note', $2, $3)",
      [companyId, title, isRead],
    )
  }
  await waitFor(() => expect(titles).toEqual(['New']))
})

test('a change that is rolled back is never told, and one of many rows is told row by row', async () => {
  const names: unknown[] = []
  const channel = people.owner.client
    .channel('imports')
    .on(
      'postgres_changes',
      { event: 'INSERT', schema: 'public', table: 'sharewick_companies' },
      (change) => names.push(change.new.name),
    )
  await subscribed(channel)
  const insert = `insert into sharewick_companies (workspace_id, name)
    select $1, 'Company ' || n from generate_series(1, 1200) n`
  await backend.context.engine
    .asOwner(async (db) => {
      await db.query(insert, [workspaceId])
      throw new Error('undo')
    })
    .catch(() => {})
  await sql(insert, [workspaceId])
  await waitFor(() => expect(names).toHaveLength(1200))
  expect(names).toEqual(Array.from({ length: 1200 }, (_, n) => `Company ${n + 1}`))
})

test('a wish that can not be granted is told, and the channel works without it', async () => {
  const ask = (wish: { table: string; filter?: string }, wait = false) => {
    const channel = people.owner.client.channel(`wish ${JSON.stringify(wish)} ${wait}`, {
      config: { postgres_changes_options: { wait } },
    })
    const system = vi.fn()
    channel.on('system', {}, system)
    channel.on('postgres_changes', { event: '*', schema: 'public', ...wish }, () => {})
    return { status: subscribed(channel), system }
  }
  for (const wish of [
    { table: 'user_roles' },
    { table: 'sharewick_companies', filter: 'nothing=eq.1' },
    { table: 'sharewick_companies', filter: 'id=eq.not-a-uuid' },
    { table: 'sharewick_companies', filter: "name=eq.x' or true --,y" },
    { table: 'sharewick_companies', filter: 'name=constructor.x' },
  ]) {
    const { status, system } = ask(wish)
    expect(await status).toBe('SUBSCRIBED')
    await waitFor(() => expect(system.mock.calls.at(-1)?.[0]).toMatchObject({ status: 'error' }))
    expect(await ask(wish, true).status).toMatch(/^CHANNEL_ERROR/)
  }
})

test('presence tells who is there, who comes and who leaves', async () => {
  const enter = async (who: 'owner' | 'viewer') => {
    const channel = people[who].client.channel('deck', {
      config: { presence: { key: people[who].id } },
    })
    const events: string[] = []
    for (const event of ['join', 'leave'] as const) {
      channel.on('presence', { event: event as 'join' }, ({ key }) => {
        events.push(`${event} ${key === people.owner.id ? 'owner' : 'viewer'}`)
      })
    }
    await subscribed(channel)
    return { channel, events }
  }
  const owner = await enter('owner')
  expect(await owner.channel.track({ slide: 1 })).toBe('ok')
  const viewer = await enter('viewer')
  await viewer.channel.track({ slide: 7 })
  await owner.channel.track({ slide: 2 })
  await waitFor(() =>
    expect(viewer.channel.presenceState()).toMatchObject({
      [people.owner.id]: [{ slide: 2 }],
      [people.viewer.id]: [{ slide: 7 }],
    }),
  )
  await people.viewer.client.removeChannel(viewer.channel)
  await waitFor(() => expect(Object.keys(owner.channel.presenceState())).toEqual([people.owner.id]))
  expect(owner.events.filter((event) => event.endsWith('viewer'))).toEqual([
    'join viewer',
    'leave viewer',
  ])
})

test('a broadcast reaches the others in the channel, sent by socket or by request', async () => {
  const heard: unknown[] = []
  const hear = (who: string) => (message: { payload: unknown }) =>
    heard.push([who, message.payload])
  const own = people.owner.client
    .channel('board', { config: { broadcast: { ack: true } } })
    .on('broadcast', { event: 'cursor' }, hear('owner'))
  const other = people.viewer.client
    .channel('board', { config: { broadcast: { self: true } } })
    .on('broadcast', { event: 'cursor' }, hear('viewer'))
  await subscribed(own)
  await subscribed(other)
  expect(await own.send({ type: 'broadcast', event: 'cursor', payload: { x: 'é' } })).toBe('ok')
  await other.send({ type: 'broadcast', event: 'cursor', payload: { x: 2 } })
  await waitFor(() =>
    expect(heard).toEqual([
      ['viewer', { x: 'é' }],
      ['owner', { x: 2 }],
      ['viewer', { x: 2 }],
    ]),
  )

  heard.length = 0
  const guest = backend.client()
  expect(await guest.channel('board').httpSend('cursor', { x: 3 })).toEqual({ success: true })
  await waitFor(() => expect(heard).toHaveLength(2))
})

test("a private channel is for the members of the workspace in its name, and a public one can't listen in", async () => {
  const name = `members-${workspaceId}`
  const enter = (client: SupabaseClient, isPrivate = true) =>
    client.channel(name, { config: { private: isPrivate, broadcast: { ack: true } } })
  const heard: string[] = []
  const owner = enter(people.owner.client)
  const viewer = enter(people.viewer.client).on('broadcast', { event: 'plan' }, () =>
    heard.push('viewer'),
  )
  const outside = enter(people.stranger.client, false).on('broadcast', { event: 'plan' }, () =>
    heard.push('stranger'),
  )
  expect(await Promise.all([owner, viewer, outside].map(subscribed))).toEqual(
    Array(3).fill('SUBSCRIBED'),
  )
  await owner.send({ type: 'broadcast', event: 'plan', payload: {} })

  await people.stranger.client.removeChannel(outside)
  expect(await subscribed(enter(people.stranger.client))).toMatch(/^CHANNEL_ERROR.*permissions/)
  expect(await subscribed(enter(backend.client()))).toMatch(/^CHANNEL_ERROR.*permissions/)
  await expect(enter(backend.client()).httpSend('plan', {})).rejects.toThrow()
  expect(heard).toEqual(['viewer'])
  await Promise.all(Object.values(people).map(({ client }) => client.removeAllChannels()))
})

test('whoever gives a workspace of their own the id of a page hears nothing of that page', async () => {
  const { data } = await people.owner.client
    .from('pages')
    .insert({ workspace_id: workspaceId })
    .select('id')
    .single()
    .throwOnError()
  const join = ({ client }: { client: SupabaseClient }) =>
    subscribed(client.channel(`jotwell-presence-${data.id}`, { config: { private: true } }))
  expect(await join(people.owner)).toBe('SUBSCRIBED')
  await people.stranger.client
    .from('workspaces')
    .insert({ id: data.id, name: 'A copy', created_by: people.stranger.id })
    .throwOnError()
  expect(await join(people.stranger)).toMatch(/^CHANNEL_ERROR.*permissions/)
})

test('whoever is removed from a workspace leaves their channels at once, to ask anew', async () => {
  const leaver = await backend.user('leaver')
  const id = await backend.workspace(people.owner, [[leaver, 'viewer']])
  const heard: string[] = []
  const page = hubOf(backend.context).connect(
    { send: (data) => heard.push(String(data)), close: () => {} },
    { role: 'authenticated', claims: { sub: leaver.id } },
  )
  const config = { private: true }
  page.receive(JSON.stringify(['1', '1', `realtime:members-${id}`, 'phx_join', { config }]))
  await waitFor(() => expect(heard.at(-1)).toContain('"ok"'))
  await people.owner.client.rpc('remove_from_workspace', {
    p_workspace_id: id,
    p_user_id: leaver.id,
  })
  await waitFor(() => expect(heard.at(-1)).toContain('phx_error'))
  page.receive(JSON.stringify(['2', '2', `realtime:members-${id}`, 'phx_join', { config }]))
  await waitFor(() => expect(heard.at(-1)).toContain('do not have permissions'))
})

test('members of a workspace see who of them is here, and guests don’t', async () => {
  const guest = await backend.user('a guest')
  await sql(
    `insert into workspace_members (workspace_id, user_id, role) values ($1, $2, 'guest')`,
    [workspaceId, guest.id],
  )
  const join = ({ client }: { client: SupabaseClient }) =>
    subscribed(client.channel(`members-${workspaceId}`, { config: { private: true } }))
  expect(await join(people.viewer)).toBe('SUBSCRIBED')
  expect(await join(guest)).not.toBe('SUBSCRIBED')
  await guest.client.removeAllChannels()
})
