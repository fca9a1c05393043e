import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { afterAll, beforeAll, expect, it } from 'vitest'
import { openTestBackend, type TestBackend, type TestUser } from '../../../tests/ground/backend.ts'

const twin = '8f2c1a5e-33d1-4a0b-9c55-2f8a1f6f0a11'
const settings: Record<string, string> = { ALLOW_LOCAL_CALLS: 'true' }

const option = (id: string, name: string, color: string) => ({ id, name, color })
const schema = {
  Aufgabe: { id: 'title', name: 'Task', type: 'title', title: {} },
  Stage: {
    id: 'St%40',
    name: 'Stage',
    type: 'status',
    status: { options: [option('s1', 'Open', 'default'), option('s2', 'Done', 'green')] },
  },
  Share: { id: 'sh', name: 'Share', type: 'number', number: { format: 'percent' } },
  Due: { id: 'du', name: 'Due', type: 'date', date: {} },
  Papers: { id: 'fi', name: 'Papers', type: 'files', files: {} },
  Sprint: { id: 're', name: 'Sprint', type: 'relation', relation: { database_id: 'x' } },
}
const page = (id: string, task: string, share: number | null = null) => ({
  object: 'page',
  id,
  archived: false,
  url: `https://www.notion.so/${id}`,
  properties: {
    Task: {
      id: 'title',
      type: 'title',
      title: [{ plain_text: task.slice(0, 3) }, { plain_text: task.slice(3) }],
    },
    Stage: { id: 'St%40', type: 'status', status: option('s2', 'Done', 'green') },
    Share: { id: 'sh', type: 'number', number: share },
    Due: { id: 'du', type: 'date', date: { start: '2027-03-04', end: null, time_zone: null } },
    Papers: {
      id: 'fi',
      type: 'files',
      files: [
        { name: 'a.pdf', type: 'file', file: { url: `https://s3.test/a?sign=${Math.random()}` } },
      ],
    },
    Sprint: { id: 're', type: 'relation', relation: [{ id: 'y' }] },
  },
})

/** What the stand-in answers with, in the form that Notion's documentation gives, and what it was asked. */
let pages = [page('p1', 'Write', 0.07), page('p2', 'Print')]
let status = 200
const asked: { token?: string; body: Record<string, unknown> }[] = []
const notion = createServer(async (request, response) => {
  let text = ''
  for await (const part of request) text += part
  const body = JSON.parse(text || '{}')
  const answer = (code: number, content: object) =>
    response.writeHead(code, { 'content-type': 'application/json' }).end(JSON.stringify(content))
  if (status !== 200) return answer(status, { object: 'error', status, message: 'no' })
  if (request.url === `/v1/databases/${twin}`) return answer(200, { properties: schema })
  asked.push({ token: request.headers.authorization, body })
  // Two pages of results.
  const from = body.start_cursor ? 1 : 0
  const results = pages.slice(from, from || pages.length < 2 ? undefined : 1)
  const has_more = !from && pages.length > 1
  answer(200, { object: 'list', results, has_more, next_cursor: has_more ? 'next' : null })
})

let backend: TestBackend
let ann: TestUser
let ben: TestUser
let databaseId: string
let workspaceId: string

beforeAll(async () => {
  await new Promise<void>((done) => notion.listen(0, '127.0.0.1', done))
  settings.NOTION_SERVER = `http://127.0.0.1:${(notion.address() as AddressInfo).port}`
  backend = await openTestBackend(settings)
  ann = await backend.user('ann')
  ben = await backend.user('ben')
  workspaceId = await backend.workspace(ann, [[ben, 'viewer']])
  const { client } = ann
  const own = await client.from('pages').insert({ workspace_id: workspaceId }).select().single()
  const made = await client.from('databases').insert({ page_id: own.data!.id }).select().single()
  databaseId = made.data!.id
  await client
    .from('database_properties')
    .insert({ database_id: databaseId, name: 'Name', type: 'title', is_title: true })
})
afterAll(async () => {
  notion.close()
  await backend.close()
})

async function sync(who = ann, force = false) {
  const { data, error } = await who.client.functions.invoke('notion-sync?action=sync-database', {
    body: { databaseId, force },
  })
  return error ? { status: error.context.status, ...(await error.context.json()) } : data
}
async function table() {
  const { data: columns } = await ann.client
    .from('database_properties')
    .select()
    .eq('database_id', databaseId)
    .order('position')
  const { data: rows } = await ann.client
    .from('database_rows')
    .select()
    .eq('database_id', databaseId)
    .order('position')
  const cells = rows!.map(({ data }) =>
    Object.fromEntries(
      columns!.map(({ id, name }) => [name, (data as Record<string, unknown>)[id]]),
    ),
  )
  return { columns: columns!, rows: rows!, cells }
}

it('is off until the table is linked and an admin has set a token, which nobody reads', async () => {
  expect(await sync()).toMatchObject({ status: 404 })
  await ann.client
    .from('notion_database_links')
    .insert({ database_id: databaseId, notion_database_id: twin })
  expect(await sync()).toMatchObject({ status: 422, error: expect.stringContaining('not set up') })
  const set = (who: TestUser) =>
    who.client.rpc('set_notion_token', { p_workspace_id: workspaceId, p_token: 'secret_abc' })
  expect((await set(ben)).error?.code).toBe('42501')
  expect((await set(ann)).error).toBeNull()
  expect((await set(ann)).error).toBeNull()
  expect((await ann.client.from('notion_connections').select('token')).error?.code).toBe('42501')
  expect(await sync(ben)).toMatchObject({ status: 403 })
})

it('brings rows and columns over, then only what changed, and drops what has gone', async () => {
  expect(await sync()).toEqual({ upToDate: false, changedRows: 2, rowCount: 2 })
  expect(asked.map(({ token, body }) => [token, body.start_cursor])).toEqual([
    ['Bearer secret_abc', undefined],
    ['Bearer secret_abc', 'next'],
  ])
  const first = await table()
  const done = (first.columns[1]!.options as { options: { id: string; name: string }[] }).options[1]
  expect(done?.name).toBe('Done')
  const file = { name: 'a.pdf', url: 'https://www.notion.so/p1' }
  expect(first.cells).toEqual([
    { Name: 'Write', Stage: done!.id, Share: 7, Due: '2027-03-04', Papers: [file] },
    expect.objectContaining({ Name: 'Print', Share: null }),
  ])

  expect(await sync()).toMatchObject({ upToDate: true, changedRows: 0 })
  expect(asked.at(-1)!.body.filter).toMatchObject({
    last_edited_time: { on_or_after: expect.stringMatching(/T\d\d:\d\d:00\.000Z$/) },
  })
  pages = [page('p2', 'Print it')]
  expect(await sync()).toMatchObject({ upToDate: false, changedRows: 1 })
  expect((await table()).cells.map(({ Name }) => Name)).toEqual(['Write', 'Print it'])
  // Only a full sync sees what is missing.
  expect(await sync(ann, true)).toMatchObject({ upToDate: false, rowCount: 1 })
  expect((await table()).cells.map(({ Name }) => Name)).toEqual(['Print it'])
})

it('finds the rows again that a sync left behind when it broke off', async () => {
  const many = Array.from({ length: 100 }, (_, index) => page(`m${index}`, `Many ${index}`))
  pages = [...many, page('long', 'x'.repeat(1_100_000))]
  expect(await sync(ann, true)).toMatchObject({ status: 500 })
  expect((await table()).rows.length).toBeGreaterThan(100)
  pages = [page('p2', 'Print it')]
  expect(await sync(ann, true)).toMatchObject({ rowCount: 1 })
  expect((await table()).cells.map(({ Name }) => Name)).toEqual(['Print it'])
})

it('removes no row of another table, whatever the list of synced rows says', async () => {
  const { data: diary } = await ann.client
    .from('pages')
    .insert({ workspace_id: workspaceId, space: 'private' })
    .select()
    .single()
  const { data: moods } = await ann.client
    .from('databases')
    .insert({ page_id: diary!.id })
    .select()
    .single()
  const { data: row } = await ann.client
    .from('database_rows')
    .insert({ database_id: moods!.id })
    .select()
    .single()
  await ann.client
    .from('notion_database_links')
    .update({ row_ids: [row!.id] })
    .eq('database_id', databaseId)
  await sync(ann, true)
  const { data: left } = await ann.client.from('database_rows').select('id').eq('id', row!.id)
  expect(left).toHaveLength(1)
})

it('says why Notion refused', async () => {
  status = 404
  expect(await sync()).toEqual({ status: 502, error: expect.stringContaining('Share it there') })
})
