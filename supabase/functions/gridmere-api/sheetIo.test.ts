import { createHash, randomUUID } from 'node:crypto'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { afterAll, beforeAll, expect, it } from 'vitest'
import { openTestBackend, type TestBackend, type TestUser } from '../../../tests/ground/backend.ts'
import { openModelServer } from '../../../tests/ground/modelServer.ts'

let backend: TestBackend
let ann: TestUser
let ben: TestUser
let workspaceId: string
let model: Awaited<ReturnType<typeof openModelServer>>

beforeAll(async () => {
  model = await openModelServer({
    Broken: { text: '{"value": null}' },
    Acme: { text: '{"value": "Tools"}' },
    Bolt: { text: '{"value": "Rockets"}' },
  })
  backend = await openTestBackend({
    ALLOW_LOCAL_CALLS: 'true',
    AI_BASE_URL: model.url,
    AI_MODEL: 'small',
    AI_INPUT_PRICE: '1',
    AI_OUTPUT_PRICE: '10',
  })
  ann = await backend.user('ann')
  ben = await backend.user('ben')
  workspaceId = await backend.workspace(ann, [[ben, 'viewer']])
  await ann.client.rpc('open_sheets', { p_workspace_id: workspaceId })
})
afterAll(async () => {
  model.close()
  await backend.close()
})

const options = [
  { id: 'o-tools', name: 'Tools', color: 'blue' },
  { id: 'o-toys', name: 'Toys', color: 'red' },
]

async function addTable(name: string) {
  const db = ann.client
  const sheet = await db
    .from('sheets')
    .insert({ workspace_id: workspaceId, name })
    .select()
    .single()
  const columns = [
    { id: randomUUID(), name: 'Company', type: 'text', position: 0, is_title: true },
    { id: randomUUID(), name: 'Kind', type: 'select', position: 1, options: { options } },
    { id: randomUUID(), name: 'Since', type: 'date', position: 2 },
    { id: randomUUID(), name: 'Price', type: 'number', position: 3 },
    {
      id: randomUUID(),
      name: 'Double',
      type: 'formula',
      position: 4,
      options: { formula: '{Price} * 2' },
    },
  ]
  const tab = await db.rpc('add_sheet_tab', {
    p_sheet_id: sheet.data!.id,
    p_name: name,
    p_properties: columns,
  })
  const { database_id: id } = tab.data as unknown as { database_id: string }
  return { id, sheetId: sheet.data!.id, columns: columns.map((column) => column.id) }
}

async function addKey(more: object) {
  const key = `gm_${randomUUID()}`
  const row = { workspace_id: workspaceId, name: 'Shop', key_prefix: `${key.slice(0, 11)}...` }
  const key_hash = createHash('sha256').update(key).digest('hex')
  const added = await ann.client.from('gridmere_api_keys').insert({ ...row, key_hash, ...more })
  expect(added.error).toBeNull()
  return async (method: string, path: string, body?: object) => {
    const response = await backend.app.fetch(
      new Request(`${backend.context.url}/functions/v1/gridmere-api${path}`, {
        method,
        headers: { authorization: `Bearer ${key}` },
        body: body && JSON.stringify(body),
      }),
    )
    return { status: response.status, body: await response.json() }
  }
}

async function runDueWork() {
  const request = new Request(`${backend.context.url}/functions/v1/run-due-work`, {
    method: 'POST',
    headers: { authorization: `Bearer ${backend.context.serviceKey}` },
  })
  return (await backend.app.fetch(request)).json()
}

it('lets programs do with rows what their key allows, and nothing else', async () => {
  const [shop, secret] = [await addTable('Shop'), await addTable('Salaries')]
  const call = await addKey({
    permissions: ['read', 'create', 'update'],
    scopes: [shop.sheetId],
  })
  const listed = await call('GET', '/tables')
  expect(listed.body.tables.map(({ name }: { name: string }) => name)).toEqual(['Shop'])

  const rows = `/tables/${shop.id}/rows`
  const acme = { Company: 'Acme "North"\nLtd', Kind: 'tools', Since: '2024-03-04', Price: 12.5 }
  const added = await call('POST', rows, {
    rows: [{ values: acme }, { values: { Company: 'Bolt' } }],
  })
  expect(added).toMatchObject({
    status: 201,
    body: { rows: [{ values: { ...acme, Kind: 'Tools' } }, {}] },
  })
  const [first, second] = added.body.rows
  const page = await call('GET', `${rows}?limit=1`)
  expect(page.body.rows).toEqual([first])
  const rest = await call('GET', `${rows}?limit=5&after=${page.body.next}`)
  expect(rest.body).toMatchObject({ rows: [{ id: second.id }], next: null })
  const changed = await call('PATCH', rows, { rows: [{ id: second.id, values: { Price: 3 } }] })
  expect(changed.body.rows[0].values).toMatchObject({ Company: 'Bolt', Price: 3 })

  const refused = [
    await call('POST', rows, { rows: [{ values: { Kind: 'Cars' } }] }),
    await call('POST', rows, { rows: [{ values: { Double: 4 } }] }),
    await call('POST', rows, { rows: [{ values: { Colour: 'red' } }] }),
    await call('PATCH', rows, { rows: [{ id: randomUUID(), values: { Price: 4 } }] }),
    await call('DELETE', rows, { ids: [first.id] }),
    await call('GET', `/tables/${secret.id}/rows`),
  ]
  expect(refused.map(({ status }) => status)).toEqual([422, 422, 422, 404, 403, 404])
  const { data: stored } = await ann.client
    .from('database_rows')
    .select()
    .eq('database_id', shop.id)
  expect(stored).toHaveLength(2)

  // A new minute may begin on the way, so the seventh call is one too many at the latest.
  const eager = await addKey({ permissions: ['read'], calls_per_minute: 3 })
  const answers: number[] = []
  for (let n = 0; n < 7; n += 1) answers.push((await eager('GET', '/tables')).status)
  expect(answers.slice(0, 3)).toEqual([200, 200, 200])
  expect(answers).toContain(429)
  const expired = await addKey({ permissions: ['read'], expires_at: '2020-01-01T00:00:00Z' })
  expect((await expired('GET', '/tables')).status).toBe(401)
})

it('closes a table of the notes to programs when its page becomes private', async () => {
  const { sheetId } = await addTable('Plans')
  const page = { workspace_id: workspaceId, title: 'Pay' }
  const { data: held } = await ann.client.from('pages').insert(page).select('id').single()
  const table = { page_id: held!.id, name: 'Pay' }
  const { data: pay } = await ann.client.from('databases').insert(table).select('id').single()
  const tab = { sheet_id: sheetId, database_id: pay!.id, tab_name: 'Pay', position: 1 }
  expect((await ann.client.from('sheet_databases').insert(tab)).error).toBeNull()
  const call = await addKey({ permissions: ['read'] })
  expect((await call('GET', `/tables/${pay!.id}/rows`)).status).toBe(200)
  await ann.client.from('pages').update({ space: 'private' }).eq('id', held!.id)
  expect((await call('GET', `/tables/${pay!.id}/rows`)).status).toBe(404)
})

it('stores a large change at once, or leaves nothing of it', async () => {
  const { id, columns } = await addTable('Large')
  const db = ann.client
  const rows = Array.from({ length: 30 }, (_, n) => [randomUUID(), n, `Row ${n}`])
  const table = { p_database_id: id, p_change_id: randomUUID() }
  const stage = (from: number) =>
    db.rpc('stage_table_rows', {
      ...table,
      p_rows: [{ columns: columns.slice(0, 1), rows: rows.slice(from, from + 10) }],
    })
  const seen = async () => {
    const [direct, listed] = [
      await db.from('database_rows').select('id').eq('database_id', id),
      await db.rpc('read_table_rows', { p_database_id: id }),
    ]
    return [direct.data!.length, (listed.data as []).length]
  }
  await stage(0)
  // The answer was lost, so the same part comes again.
  expect((await stage(0)).data).toBe(10)
  await stage(10)
  expect(await seen()).toEqual([0, 0])
  const early = await db.rpc('publish_table_change', { ...table, p_count: 30 })
  expect(early.error?.message).toMatch(/nothing was changed/)
  expect((await stage(20)).data).toBe(30)
  for (let attempt = 0; attempt < 2; attempt += 1) {
    const published = await db.rpc('publish_table_change', { ...table, p_count: 30 })
    expect(published.error).toBeNull()
    expect(await seen()).toEqual([30, 30])
  }
  expect((await ben.client.rpc('stage_table_rows', { ...table, p_rows: [] })).error).not.toBeNull()

  // A window that went away: its rows go too.
  const gone = randomUUID()
  const left = [{ columns: columns.slice(0, 1), rows: [[randomUUID(), 99, 'Left']] }]
  await db.rpc('stage_table_rows', { p_database_id: id, p_change_id: gone, p_rows: left })
  await backend.service
    .from('due_work')
    .update({ due_at: '2020-01-01' })
    .eq('kind', 'gridmere-abandoned')
  await runDueWork()
  const { count } = await backend.service
    .from('database_rows')
    .select('id', { count: 'exact', head: true })
    .eq('database_id', id)
  expect(count).toBe(30)
})

it('tells a webhook of every writer’s changes, signed, and of a large one in a few messages', async () => {
  const received: { event: string; data: Record<string, unknown>; signature?: string }[] = []
  const server = createServer(async (request, response) => {
    let text = ''
    for await (const chunk of request) text += chunk
    const signature = String(request.headers['x-webhook-signature'])
    received.push({ ...JSON.parse(text), signature })
    response.end()
  })
  await new Promise<void>((done) => server.listen(0, '127.0.0.1', done))
  const { id, columns } = await addTable('Told')
  const hook = {
    database_id: id,
    workspace_id: workspaceId,
    name: 'Stock',
    url: `http://127.0.0.1:${(server.address() as AddressInfo).port}/`,
    events: ['row.created', 'row.updated', 'row.deleted'],
  }
  const made = await ann.client.from('gridmere_webhooks').insert(hook).select('id').single()
  expect(made.error).toBeNull()

  const test = { webhookId: made.data!.id, event: 'test', payload: { test: true } }
  expect(
    (await ann.client.functions.invoke('gridmere-webhook-trigger', { body: test })).error,
  ).toBeNull()
  expect(
    (await ben.client.functions.invoke('gridmere-webhook-trigger', { body: test })).error,
  ).not.toBeNull()
  expect(received.splice(0)).toMatchObject([{ event: 'test', data: { test: true } }])

  const [row] = [randomUUID()]
  const change = (p_change: object) =>
    ann.client.rpc('change_table', { p_database_id: id, p_change: p_change as never })
  await change({ added: [{ columns: columns.slice(0, 2), rows: [[row, 0, 'Ink', 'o-toys']] }] })
  await backend.service
    .from('database_rows')
    .update({ data: { [columns[0]!]: 'Red ink' } })
    .eq('id', row)
  // Moving a row changes nothing that it holds.
  await backend.service.from('database_rows').update({ position: 7 }).eq('id', row)
  await change({ removed: [row] })
  await runDueWork()
  expect(received.splice(0)).toMatchObject([
    {
      event: 'row.created',
      data: { rows: [{ id: row, values: { Company: 'Ink', Kind: 'Toys' } }] },
    },
    { event: 'row.updated', data: { rows: [{ id: row, values: { Company: 'Red ink' } }] } },
    { event: 'row.deleted', data: { row_ids: [row] }, signature: expect.stringMatching(/\w{20}/) },
  ])

  // The rows of a page that becomes private are told to its owner's webhooks alone.
  const page = { workspace_id: workspaceId, title: 'Plans' }
  const { data: plans } = await ann.client.from('pages').insert(page).select('id').single()
  const table = { page_id: plans!.id, name: 'Plans' }
  const { data: noted } = await ann.client.from('databases').insert(table).select('id').single()
  const database_id = noted!.id
  const own = { ...hook, database_id }
  const { data: theirs } = await ann.client
    .from('gridmere_webhooks')
    .insert(own)
    .select('id')
    .single()
  for (const [space, maker, expected] of [
    ['private', ben, []],
    ['private', ann, ['row.created']],
    ['workspace', ben, ['row.created']],
  ] as const) {
    const { service } = backend
    await service.from('pages').update({ space }).eq('id', plans!.id)
    await service.from('gridmere_webhooks').update({ created_by: maker.id }).eq('id', theirs!.id)
    expect((await service.from('database_rows').insert({ database_id })).error).toBeNull()
    await runDueWork()
    expect(received.splice(0).map(({ event }) => event)).toEqual(expected)
  }

  const many = Array.from({ length: 6000 }, (_, n) => [randomUUID(), n, 'Item'])
  const call = { p_database_id: id, p_change_id: randomUUID() }
  const pack = [{ columns: columns.slice(0, 1), rows: many }]
  await ann.client.rpc('stage_table_rows', { ...call, p_rows: pack })
  await ann.client.rpc('publish_table_change', { ...call, p_count: 6000 })
  await runDueWork()
  const told = received.map(({ data }) => data.row_ids as string[])
  expect(told.map((ids) => ids.length)).toEqual([5000, 1000])
  expect(told.flat()).toEqual(many.map(([rowId]) => rowId))
  server.close()
})

it('waits for a busy service, and writes over nothing that people write meanwhile', async () => {
  const { id, columns } = await addTable('Typed meanwhile')
  const [company, kind] = columns as [string, string]
  const rows = ['Busy', 'Typed', 'Early'].map((name, n) => [randomUUID(), n, name] as const)
  const change = (changed: object) =>
    ann.client.rpc('change_table', { p_database_id: id, p_change: changed as never })
  const type = (row: string) =>
    change({ changed: [{ columns: [kind], rows: [[row, null, 'o-toys']] }] })
  await change({ added: [{ columns: [company], rows }] })
  const [busy, typed, early] = rows.map(([rowId]) => rowId) as [string, string, string]
  const tools = { text: '{"value": "Tools"}' }
  model.answers.Busy = [{ status: 429 }, tools]
  model.answers.Typed = { ...tools, meanwhile: () => type(typed) }

  const { data } = await ann.client.functions.invoke('gridmere-enrichment-process', {
    body: {
      databaseId: id,
      rowIds: [busy, typed, early],
      propertyId: kind,
      provider: 'ai_classify',
      inputs: [company],
    },
  })
  await type(early)
  await runDueWork()
  const stored = await ann.client.from('database_rows').select('data').eq('database_id', id)
  const cells = stored.data?.map((row) => row.data as Record<string, string>)
  expect(Object.fromEntries(cells!.map((row) => [row[company], row[kind]]))).toEqual({
    Busy: 'o-tools',
    Typed: 'o-toys',
    Early: 'o-toys',
  })
  const progress = await ann.client.rpc('enrichment_progress', { p_run_id: data.runId })
  expect(progress.data).toMatchObject({ waiting: 0, completed: 1, failed: 2 })
  // By this, whoever asked for it can take it back.
  const jobs = await ann.client.from('enrichment_jobs').select('row_id, written')
  expect(jobs.data).toContainEqual({ row_id: busy, written: 'o-tools' })
  // Nobody pays for a cell that was filled before its turn came.
  expect(JSON.stringify(model.asked)).not.toContain('Early')
})

it('enriches rows in a queue, with true counts and costs, and stops when told', async () => {
  const { id, columns } = await addTable('Enriched')
  const [company, kind] = columns as [string, string]
  const names = ['Acme', 'Bolt', 'Broken', '']
  const rows = names.map((name, n) => [randomUUID(), n, name] as const)
  await ann.client.rpc('change_table', {
    p_database_id: id,
    p_change: { added: [{ columns: [company], rows }] } as never,
  })
  const asked = {
    databaseId: id,
    rowIds: rows.map(([rowId]) => rowId),
    propertyId: kind,
    provider: 'ai_classify',
    inputs: [company],
  }
  const start = (who: TestUser) =>
    who.client.functions.invoke('gridmere-enrichment-process', { body: asked })
  expect((await start(ben)).error).not.toBeNull()
  const started = await start(ann)
  expect(started.data).toMatchObject({ count: 4 })
  // One that was begun when the backend stopped is done by the next that works on the table.
  const begun = { p_database_id: id, p_count: 1 }
  expect((await backend.service.rpc('claim_enrichment', begun)).data).toHaveLength(1)
  await runDueWork()
  const progress = await ann.client.rpc('enrichment_progress', { p_run_id: started.data.runId })
  expect(progress.data).toMatchObject({
    total: 4,
    waiting: 0,
    completed: 1,
    failed: 3,
    credits: 0.2,
  })
  expect(Number((progress.data as { cost_usd: number }).cost_usd)).toBeGreaterThan(0)
  const { data: jobs } = await ann.client
    .from('enrichment_jobs')
    .select('row_id, error_message')
    .eq('run_id', started.data.runId)
  const reasons = rows.map(([rowId]) => jobs?.find((job) => job.row_id === rowId)?.error_message)
  expect(reasons).toEqual([
    null,
    "The column can't hold the answer: Rockets",
    'Nothing certain was found.',
    'The row has nothing to work from.',
  ])
  const { data: stored } = await ann.client
    .from('database_rows')
    .select('data')
    .eq('id', rows[0]![0])
  expect(stored).toEqual([{ data: { [company]: 'Acme', [kind]: 'o-tools' } }])

  const again = await start(ann)
  const count = model.asked.length
  await ann.client
    .from('enrichment_jobs')
    .delete()
    .eq('run_id', again.data.runId)
    .eq('status', 'pending')
  await runDueWork()
  expect(model.asked).toHaveLength(count)
})
