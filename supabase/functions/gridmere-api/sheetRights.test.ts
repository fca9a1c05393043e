import { createHash, randomUUID } from 'node:crypto'
import { afterAll, beforeAll, expect, it } from 'vitest'
import { openTestBackend, type TestBackend, type TestUser } from '../../../tests/ground/backend.ts'

let backend: TestBackend
let ann: TestUser
let mal: TestUser
let company: string
let elsewhere: string

beforeAll(async () => {
  backend = await openTestBackend()
  ann = await backend.user('ann')
  mal = await backend.user('mal')
  company = await backend.workspace(ann, [[mal, 'editor']])
  elsewhere = await backend.workspace(mal)
  await ann.client.rpc('open_sheets', { p_workspace_id: company })
  await mal.client.rpc('open_sheets', { p_workspace_id: elsewhere })
})
afterAll(() => backend.close())

async function addTable(who: TestUser, workspace_id: string) {
  const book = await who.client
    .from('sheets')
    .insert({ workspace_id, name: 'Pay' })
    .select('id')
    .single()
  const [column, row] = [randomUUID(), randomUUID()]
  const { data, error } = await who.client.rpc('add_sheet_tab', {
    p_sheet_id: book.data!.id,
    p_name: 'Pay',
    p_properties: [{ id: column, name: 'Salary', type: 'text', position: 0 }],
    p_rows: [{ columns: [column], rows: [[row, 0, 'secret']] }],
  })
  expect(error).toBeNull()
  const tab = data as unknown as { id: string; database_id: string }
  return { book: book.data!.id, tab: tab.id, id: tab.database_id, column, row }
}

async function addKey(who: TestUser, workspace_id: string) {
  const key = `gm_${randomUUID()}`
  const key_hash = createHash('sha256').update(key).digest('hex')
  const permissions = ['read', 'create']
  const row = { workspace_id, name: 'Key', key_prefix: 'gm_', key_hash, permissions }
  expect((await who.client.from('gridmere_api_keys').insert(row)).error).toBeNull()
  return async (method: string, path: string, body?: object) => {
    const request = new Request(`${backend.context.url}/functions/v1/gridmere-api${path}`, {
      method,
      headers: { authorization: `Bearer ${key}` },
      body: body && JSON.stringify(body),
    })
    const response = await backend.app.fetch(request)
    return { status: response.status, body: await response.json() }
  }
}

it('lets nobody carry a table off to another workspace, where they would keep it once removed', async () => {
  const [theirs, own] = [await addTable(ann, company), await addTable(mal, elsewhere)]
  const db = mal.client
  const page = await db
    .from('pages')
    .select('id')
    .eq('workspace_id', elsewhere)
    .eq('title', '__gridmere_databases__')
    .single()
  const attempts = [
    await db.from('sheets').update({ workspace_id: elsewhere }).eq('id', theirs.book),
    await db.from('sheet_databases').update({ sheet_id: own.book }).eq('id', theirs.tab),
    await db.from('sheet_databases').update({ database_id: theirs.id }).eq('id', own.tab),
    await db.from('databases').update({ page_id: page.data!.id }).eq('id', theirs.id),
  ]
  expect(attempts.map(({ error }) => error?.code)).toEqual(attempts.map(() => '42501'))

  await backend.service
    .from('workspace_members')
    .delete()
    .eq('user_id', mal.id)
    .eq('workspace_id', company)
  const call = await addKey(mal, elsewhere)
  expect((await call('GET', `/tables/${theirs.id}/rows`)).status).toBe(404)
  await db.from('sheets').delete().eq('id', theirs.book)
  const { data } = await ann.client.from('database_rows').select('id').eq('database_id', theirs.id)
  expect(data).toEqual([{ id: theirs.row }])
})

it('keeps a table readable and in order, whatever is written into it', async () => {
  const { id, column, row } = await addTable(ann, company)
  const add = (rows: unknown[][]) =>
    ann.client.rpc('change_table', {
      p_database_id: id,
      p_change: { added: [{ columns: [column], rows }] } as never,
    })
  for (const place of ['NaN', 'Infinity', 1e300]) {
    expect((await add([[randomUUID(), place, 'Nowhere']])).error?.code).toBe('23514')
  }
  expect((await add([[randomUUID(), 1, 'x'.repeat(1_100_000)]])).error?.message).toMatch(
    /about a million characters/,
  )

  // Forty megabytes: more than one answer takes, so that they come in several.
  const ids = Array.from({ length: 40 }, () => randomUUID())
  for (const from of [0, 20]) {
    const rows = ids
      .slice(from, from + 20)
      .map((rowId, n) => [rowId, 1 + from + n, 'é'.repeat(490_000)])
    expect((await add(rows)).error).toBeNull()
  }
  const read: string[] = []
  let answers = 0
  let last: unknown[] | undefined
  do {
    const after = last && { p_after_position: last[1] as number, p_after_id: last[0] as string }
    const { data } = await ann.client.rpc('read_table_rows', { p_database_id: id, ...after })
    const rows = data as unknown[][]
    read.push(...rows.map(([rowId]) => String(rowId)))
    last = rows.at(-1)
    answers += 1
  } while (last?.[4])
  expect(read).toEqual([row, ...ids])
  expect(answers).toBeGreaterThan(1)
})

it('refuses texts of programs that no database keeps', async () => {
  const { id } = await addTable(ann, company)
  const call = await addKey(ann, company)
  for (const Salary of ['a\0b', 'half \ud83d']) {
    const answer = await call('POST', `/tables/${id}/rows`, { rows: [{ values: { Salary } }] })
    expect(answer.status).toBe(422)
  }
})
