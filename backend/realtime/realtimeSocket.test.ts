import { sign } from 'hono/jwt'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { WebSocket } from 'ws'
import { openTestBackend, type TestBackend } from '../../tests/ground/backend.ts'
import { openPort } from '../../tests/ground/port.ts'
import { startBackend } from '../startBackend.ts'

let backend: TestBackend
let port: Awaited<ReturnType<typeof openPort>>
beforeAll(async () => {
  backend = await openTestBackend()
  port = await openPort(backend)
})
afterAll(async () => {
  port.close()
  await backend.close()
})

const socketAt = (path: string) => new WebSocket(port.url.replace('http', 'ws') + path)
async function open(version = '2.0.0') {
  const socket = socketAt(`/realtime/v1/websocket?apikey=${backend.context.anonKey}&vsn=${version}`)
  const replies: unknown[][] = []
  socket.on('message', (data) => replies.push(JSON.parse(String(data))))
  await new Promise((done) => socket.once('open', done))
  const ask = async (data: string | Uint8Array) => {
    const before = replies.length
    socket.send(data)
    while (replies.length === before) await new Promise((done) => setTimeout(done, 5))
    return replies.at(-1)!
  }
  return { socket, ask, replies }
}

test('the client library connects over a real socket', async () => {
  const client = port.client()
  const status = await new Promise((done) => client.channel('lobby').subscribe(done))
  expect(status).toBe('SUBSCRIBED')
  await client.removeAllChannels()
})

test('clients with an older library hear row changes and each other', async () => {
  const owner = await backend.user('older')
  const workspaceId = await backend.workspace(owner)
  const { socket, replies } = await open('1.0.0')
  const newer = port.client().channel('lobby')
  await new Promise((done) => newer.subscribe(done))
  const heard: unknown[] = []
  newer.on('broadcast', { event: 'wave' }, ({ payload }) => heard.push(payload))
  const told = () => replies as unknown as { event: string; payload: Record<string, unknown> }[]
  const say = (event: string, payload: object) =>
    socket.send(
      JSON.stringify({ topic: 'realtime:lobby', event, payload, ref: '1', join_ref: '1' }),
    )
  const changes = [{ event: '*', schema: 'public', table: 'sharewick_companies' }]
  const access_token = (await owner.client.auth.getSession()).data.session?.access_token
  say('phx_join', { access_token, config: { presence: { key: '' }, postgres_changes: changes } })
  await vi.waitFor(() =>
    expect(told().map(({ event }) => event)).toEqual(['phx_reply', 'presence_state', 'system']),
  )
  await backend.company(owner, workspaceId, 'New')
  say('broadcast', { type: 'broadcast', event: 'wave', payload: { from: 'old' } })
  await vi.waitFor(() => expect(heard).toEqual([{ from: 'old' }]))
  await newer.send({ type: 'broadcast', event: 'wave', payload: { from: 'new' } })
  await vi.waitFor(() =>
    expect(told().slice(3)).toMatchObject([
      { event: 'postgres_changes', payload: { data: { record: { name: 'New' } } } },
      { event: 'broadcast', payload: { event: 'wave', payload: { from: 'new' } } },
    ]),
  )
  socket.close()
})

test('a socket without a valid key, or at another address, is refused', async () => {
  const refusal = (path: string) =>
    new Promise((done) => socketAt(path).once('error', (error) => done(error.message)))
  expect(await refusal('/realtime/v1/websocket?apikey=guess')).toMatch(/401/)
  expect(await refusal('/elsewhere')).toMatch(/404/)
})

test('malformed messages are answered, and the socket goes on', async () => {
  const { socket, ask } = await open()
  const join = (payload: unknown) => JSON.stringify(['1', '1', 'realtime:x', 'phx_join', payload])
  for (const message of [
    '{',
    'null',
    '[1,2,3,4,5]',
    '["1","2","realtime:x","presence",{"event":"track"}]',
    '["1","2","realtime:x","unheard-of",{}]',
    join(null),
    join({ config: { postgres_changes: 'all' } }),
    join({ config: {}, access_token: 'stolen' }),
    '["1","1","elsewhere:x","phx_join",{"config":{}}]',
    Uint8Array.of(3, 255, 255, 255, 255, 255, 1),
    Uint8Array.of(),
  ]) {
    const [, , , event, answer] = await ask(message)
    expect([message, event, answer]).toMatchObject([message, 'phx_reply', { status: 'error' }])
  }
  expect(await ask('[null,"7","phoenix","heartbeat",{}]')).toEqual([
    null,
    '7',
    'phoenix',
    'phx_reply',
    { status: 'ok', response: {} },
  ])
  socket.close()
})

test('a flood is cut off', async () => {
  const { socket } = await open()
  const closed = new Promise((done) => socket.once('close', done))
  for (let i = 0; i < 10_000; i++) socket.send('[null,"1","phoenix","heartbeat",{}]')
  expect(await closed).toBe(1008)
})

test('whose access has ended hears nothing more', async () => {
  const owner = await backend.user('ann')
  const workspaceId = await backend.workspace(owner)
  const { socket, ask, replies } = await open()
  const exp = Math.floor(Date.now() / 1000) + 3
  const claims = { sub: owner.id, role: 'authenticated', exp }
  const access_token = await sign(claims, backend.context.secret, 'HS256')
  const table = { event: '*', schema: 'public', table: 'sharewick_companies' }
  const payload = { access_token, config: { postgres_changes: [table] } }
  await ask(JSON.stringify(['1', '1', 'realtime:x', 'phx_join', payload]))
  await new Promise((done) => setTimeout(done, exp * 1000 + 100 - Date.now()))
  await backend.context.engine.asOwner((db) =>
    db.query("insert into sharewick_companies (workspace_id, name) values ($1, 'Late')", [
      workspaceId,
    ]),
  )
  await expect.poll(() => replies.at(-1)).toMatchObject(['1', null, 'realtime:x', 'phx_error', {}])
  expect(JSON.stringify(replies)).not.toContain('Late')
  socket.close()
})

test('the backend stops although a page is still connected', async () => {
  const running = await startBackend({ data: 'memory', port: 0 })
  const query = `apikey=${running.anonKey}`
  const socket = new WebSocket(
    `${running.url.replace('http', 'ws')}/realtime/v1/websocket?${query}`,
  )
  await new Promise((done) => socket.once('open', done))
  const closed = new Promise((done) => socket.once('close', done))
  await running.close()
  await closed
})
