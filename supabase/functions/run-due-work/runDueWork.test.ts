import { afterAll, beforeAll, expect, it, vi } from 'vitest'
import { openTestBackend, type TestBackend } from '../../../tests/ground/backend.ts'
import { dueHandlers } from '../_shared/due/handlers.ts'
import { Refusal } from '../_shared/reply.ts'

let backend: TestBackend
const log = vi.fn()
const handler = vi.fn(async (_: unknown) => {})
beforeAll(async () => {
  backend = await openTestBackend()
  backend.context.log = log
  dueHandlers.test = handler
  vi.spyOn(console, 'error').mockImplementation(() => {})
  // What each day brings by itself.
  await run()
})
afterAll(() => backend.close())

const run = async () => (await backend.service.functions.invoke('run-due-work')).data
const schedule = async (p_occasion: string, p_due_at = new Date().toISOString()) =>
  (
    await backend.service.rpc('schedule_work', {
      p_kind: 'test',
      p_payload: { p_occasion },
      p_due_at,
      p_occasion,
    })
  ).data
const row = async (occasion: string) =>
  (await backend.service.from('due_work').select().eq('occasion', occasion).single()).data!

it('does what is due once, and nothing early', async () => {
  expect(await schedule('now')).toBe(true)
  expect(await schedule('now')).toBe(false)
  await schedule('later', new Date(Date.now() + 60_000).toISOString())
  expect(await run()).toEqual({ done: 1 })
  expect(await run()).toEqual({})
  expect(handler.mock.calls.map(([payload]) => payload)).toEqual([{ p_occasion: 'now' }])
})

it('tries again after growing pauses, then gives up where people can see it', async () => {
  handler.mockRejectedValue(new Error('out of order'))
  await schedule('broken')
  const pauses: number[] = []
  for (let attempt = 1; attempt <= 8; attempt++) {
    await run()
    const { due_at, updated_at } = await row('broken')
    pauses.push(Math.round((Date.parse(due_at) - Date.parse(updated_at)) / 60_000))
    await backend.service
      .from('due_work')
      .update({ due_at: new Date().toISOString() })
      .eq('occasion', 'broken')
  }
  expect(pauses.slice(0, 7)).toEqual([1, 3, 9, 27, 81, 243, 729])
  expect(await row('broken')).toMatchObject({
    status: 'failed',
    attempts: 8,
    last_error: 'out of order',
  })
  expect(await run()).toEqual({})
  handler.mockReset()
})

it('never gives up what looks after many things', async () => {
  handler.mockRejectedValue(new Error('out of order'))
  const sql = (text: string) => backend.context.engine.asOwner((db) => db.exec(text))
  await sql(
    `select app.wake_work('test'); update due_work set attempts = 7 where is_lasting and kind = 'test'`,
  )
  expect(await run()).toEqual({ waiting: 1 })
  // Nor where it was killed in the middle each time.
  await sql(
    `update due_work set status = 'running', due_at = now() where is_lasting and kind = 'test'`,
  )
  expect(await run()).toEqual({})
  handler.mockReset()
  await sql(`select app.wake_work('test')`)
  expect(await run()).toEqual({ done: 1 })
})

it('does the next day of work that repeats, though this one failed, until its subject is gone', async () => {
  const kind = 'workstep-morning'
  const morning = dueHandlers[kind]
  const workspaceId = await backend.workspace(await backend.user('dan'))
  const plan = (workspace_id: string) =>
    backend.service.rpc('schedule_work', { p_kind: kind, p_payload: { workspace_id } })
  const statuses = async (workspace_id: string) => {
    const rows = backend.service.from('due_work').select('status').eq('kind', kind)
    const { data } = await rows.eq('payload->>workspace_id', workspace_id).order('created_at')
    return data?.map(({ status }) => status)
  }
  dueHandlers[kind] = handler.mockRejectedValue(new Error('a bad day'))
  await plan(workspaceId)
  await backend.service.from('due_work').update({ attempts: 7 }).eq('kind', kind)
  expect(await run()).toEqual({ failed: 1 })
  expect(await statuses(workspaceId)).toEqual(['failed', 'waiting'])

  dueHandlers[kind] = morning
  const due_at = new Date().toISOString()
  await backend.service.from('due_work').update({ due_at }).match({ kind, status: 'waiting' })
  const gone = crypto.randomUUID()
  await plan(gone)
  await plan('What has no next time holds up nobody.')
  expect(await run()).toEqual({ done: 2 })
  expect((await statuses(workspaceId))?.slice(0, 2)).toEqual(['failed', 'done'])
  expect(await statuses(gone)).toEqual(['done'])
  handler.mockReset()
})

it('takes over what a runner left behind', async () => {
  await schedule('left')
  await backend.service.rpc('claim_work')
  expect(await run()).toEqual({})
  await backend.service
    .from('due_work')
    .update({ due_at: new Date().toISOString() })
    .eq('occasion', 'left')
  expect(await run()).toEqual({ done: 1 })
})

it('goes on with everything else while one kind of work hangs, and keeps to the order within a lane', async () => {
  const order: string[] = []
  let release = () => {}
  const released = new Promise<void>((done) => {
    release = done
  })
  dueHandlers.slow = () => released
  handler.mockImplementation(async (payload) => {
    const { name } = payload as { name: string }
    order.push(`${name} begins`)
    await new Promise((done) => setTimeout(done, 20))
    order.push(`${name} ends`)
    if (name === 'late') release()
  })
  const add = (p_kind: string, p_payload: object) =>
    backend.service.rpc('schedule_work', { p_kind, p_payload: { ...p_payload } })
  for (let i = 0; i < 10; i++) await add('slow', {})
  await add('test', { name: 'first', lane: 'a' })
  await add('test', { name: 'second', lane: 'a' })
  const done = run()
  // Comes while the others hang, and is what they wait for.
  setTimeout(() => add('test', { name: 'late' }).then(), 300)
  expect(await done).toEqual({ done: 13 })
  expect(order.slice(0, 4)).toEqual(['first begins', 'first ends', 'second begins', 'second ends'])
  handler.mockReset()
})

it('lets an account whose receivers are slow delay nobody but itself', async () => {
  const { promise: released, resolve: release } = Promise.withResolvers<void>()
  const told: unknown[] = []
  dueHandlers.tell = async (payload) => {
    const { account } = payload as { account: string }
    told.push(account)
    if (account === 'quick') release()
    await released
  }
  const add = (account: string) =>
    backend.service.rpc('schedule_work', { p_kind: 'tell', p_payload: { account } })
  for (let i = 0; i < 4; i++)
    for (const account of ['slow', 'slower', 'slowest']) await add(account)
  await add('quick')
  expect(await run()).toEqual({ done: 13 })
  // Three of each, and then whoever came last.
  expect(told.indexOf('quick')).toBe(9)
})

it('is for the backend alone', async () => {
  const { client } = await backend.user('ann')
  expect((await client.functions.invoke('run-due-work')).error.context.status).toBe(403)
  expect((await client.rpc('claim_work')).error?.code).toBe('42501')
  expect((await client.from('due_work').select()).data).toEqual([])
})

it('welcomes a new person once, at the address and by the name of the account', async () => {
  const client = backend.client()
  await client.auth.signUp({
    email: 'new@example.com',
    password: 'correct horse',
    options: { data: { display_name: '<b>Ann</b>' } },
  })
  const body = { email: 'victim@example.com', userName: 'Spam', loginUrl: 'https://evil.example' }
  const ask = async () => (await client.functions.invoke('send-welcome-email', { body })).data
  expect(await ask()).toEqual({ scheduled: true })
  expect(await ask()).toEqual({ scheduled: false })
  expect(await run()).toEqual({ done: 1 })
  expect(log.mock.calls).toContainEqual([
    'Mail to new@example.com: Welcome to Orvane',
    { links: ['http://backend.test'] },
  ])
})

it('waits without using up a try where it is only told to come later', async () => {
  handler.mockRejectedValue(new Refusal(429, 'throttled', 'Try again in an hour.'))
  await schedule('crowded')
  await run()
  expect(await row('crowded')).toMatchObject({ status: 'waiting', attempts: 0 })
  handler.mockReset()
})
