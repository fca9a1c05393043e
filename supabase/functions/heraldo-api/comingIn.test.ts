import { createHash } from 'node:crypto'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { afterAll, beforeAll, expect, it } from 'vitest'
import { openTestBackend, type TestBackend, type TestUser } from '../../../tests/ground/backend.ts'
import { openMailServer } from '../../../tests/ground/mailServer.ts'

let backend: TestBackend
let server: Awaited<ReturnType<typeof openMailServer>>
let ann: TestUser
let ben: TestUser
let workspace_id: string
const settings: Record<string, string> = {}

beforeAll(async () => {
  server = await openMailServer()
  Object.assign(settings, server.settings, {
    ALLOW_LOCAL_CALLS: 'true',
    MAIL_FROM: 'Post <post@here.example>',
  })
  backend = await openTestBackend(settings)
  ann = await backend.user('ann')
  ben = await backend.user('ben')
  workspace_id = await backend.workspace(ann, [[ben, 'editor']])
  await ann.client
    .from('heraldo_settings')
    .insert({ workspace_id, company_name: 'Northwind', company_address: '1 Main St' })
})
afterAll(async () => {
  await backend.close()
  await server.close()
})

async function run() {
  for (let i = 0; i < 4; i++) {
    await backend.context.engine.asOwner((db) =>
      db.query(
        `update public.due_work set due_at = now() where status = 'waiting' and kind in ('send-letters', 'webhook-delivery', 'heraldo-automation', 'heraldo-notice-mail')`,
      ),
    )
    await backend.service.functions.invoke('run-due-work')
  }
}

const digest = (key: string) => createHash('sha256').update(key).digest('hex')
const keyOf = (user: TestUser, key: string, scopes: string[], values: object = {}) =>
  user.client.from('heraldo_api_keys').insert({
    workspace_id,
    name: 'Shop',
    key_prefix: 'hrd_abc...',
    key_hash: digest(key),
    scopes,
    ...values,
  })

const call = async (
  key: string,
  method: string,
  path: string,
  body?: object,
): Promise<{ status: number; id?: string }> => {
  const response = await backend.app.request(`/functions/v1/heraldo-api/v1/${path}`, {
    method,
    headers: { authorization: `Bearer ${key}`, 'content-type': 'application/json' },
    ...(body && { body: JSON.stringify(body) }),
  })
  return { status: response.status, ...((await response.json()) as Record<string, unknown>) }
}

const visit = async (body: object, address = '10.0.0.1') => {
  const response = await backend.app.request('/functions/v1/heraldo-visit', {
    method: 'POST',
    headers: { 'content-type': 'application/json', 'x-forwarded-for': address },
    body: JSON.stringify(body),
  })
  return { status: response.status, ...((await response.json()) as Record<string, unknown>) }
}

it('lets a key do what it was made for, in its own workspace alone', async () => {
  expect((await keyOf(ben, 'hrd_ben', ['subscribers:write'])).error).not.toBeNull()
  expect(
    (await keyOf(ann, 'hrd_shop', ['subscribers:write', 'transactional:send'])).error,
  ).toBeNull()
  await keyOf(ann, 'hrd_old', ['campaigns:read'], { expires_at: '2020-01-01' })

  const added = await call('hrd_shop', 'POST', 'subscribers', {
    email: 'Ada@x.example',
    tags: ['buyer'],
  })
  expect(added).toMatchObject({ status: 201, email: 'ada@x.example', tags: ['buyer'] })
  expect(added).not.toHaveProperty('ignored')
  const misspelt = { email: 'bo@x.example', firstName: 'Bo', custom_fields: { any: 'thing' } }
  expect(await call('hrd_shop', 'POST', 'subscribers', misspelt)).toMatchObject({
    status: 201,
    ignored: ['firstName'],
  })
  expect((await call('hrd_shop', 'GET', 'subscribers')).status).toBe(403)
  expect((await call('hrd_old', 'GET', 'campaigns')).status).toBe(401)
  expect((await call('hrd_none', 'GET', 'campaigns')).status).toBe(401)

  const cat = await backend.user('cat')
  const other = await backend.workspace(cat)
  const row = { workspace_id: other, email: 'hers@x.example' }
  const { data: hers } = await cat.client
    .from('heraldo_subscribers')
    .insert(row)
    .select('id')
    .single()
  expect((await call('hrd_shop', 'DELETE', `subscribers/${hers!.id}`)).status).toBe(404)

  const { data: keys } = await ann.client
    .from('heraldo_api_keys')
    .select('id')
    .eq('key_hash', digest('hrd_shop'))
  expect(keys).toBeNull()
  const revoke = { is_active: false }
  await ann.client.from('heraldo_api_keys').update(revoke).eq('workspace_id', workspace_id)
  expect((await call('hrd_shop', 'POST', 'subscribers', { email: 'b@x.example' })).status).toBe(401)
  expect(
    (
      await ann.client
        .from('heraldo_api_keys')
        .update({ is_active: true })
        .eq('workspace_id', workspace_id)
    ).error,
  ).not.toBeNull()
})

it('sends a receipt once, with what it was filled with as text', async () => {
  await keyOf(ann, 'hrd_receipts', ['transactional:send'])
  await ben.client.from('heraldo_transactional_templates').insert({
    workspace_id,
    slug: 'receipt',
    subject: 'Order {{order}}',
    html: '<p>Dear {{name}}</p>',
  })
  const receipt = {
    template: 'receipt',
    to: 'ada@x.example',
    id: 'order-7',
    data: { order: 7, name: '<b>Ada</b>' },
  }
  const gap = { ...receipt, data: { order: 7 } }
  expect(await call('hrd_receipts', 'POST', 'transactional', gap)).toMatchObject({
    status: 422,
    error: expect.stringContaining('“name”'),
  })
  const first = await call('hrd_receipts', 'POST', 'transactional', receipt)
  const stopped = await call('hrd_receipts', 'POST', 'transactional', { ...receipt, id: 'no' })
  const p_events = [
    { id: first.id!, event: 'held', error: 'The mail server is away.' },
    { id: stopped.id!, event: 'dropped', error: 'Nobody writes there.' },
  ]
  expect((await backend.service.rpc('note_letters', { p_events })).error).toBeNull()
  await backend.service
    .from('mail_letters')
    .update({ due_at: new Date(0).toISOString() })
    .eq('id', first.id!)
  expect(await call('hrd_receipts', 'POST', 'transactional', receipt)).toEqual(first)
  await run()
  expect(server.lettersTo('ada@x.example')).toHaveLength(1)
  expect(server.lettersTo('ada@x.example')[0]).toContain('Subject: Order 7')
  expect(server.lettersTo('ada@x.example')[0]).toContain('&lt;b&gt;Ada')
  const { data } = await ben.client
    .from('heraldo_transactional_messages')
    .select('status, error_message')
    .order('status')
  expect(data).toEqual([
    { status: 'failed', error_message: 'Nobody writes there.' },
    { status: 'sent', error_message: null },
  ])
  const { data: figures } = await ben.client.rpc('heraldo_message_figures', {
    p_workspace_id: workspace_id,
  })
  expect(figures).toMatchObject([
    { template_slug: 'receipt', total: 2, delivered: 1, failed: 1, delivery_rate: 50 },
  ])
  // Somebody who buys a lot gets a receipt for each order.
  for (const id of ['a', 'b', 'c', 'd', 'e', 'f']) {
    const order = { ...receipt, to: 'buyer@x.example', id }
    expect(await call('hrd_receipts', 'POST', 'transactional', order)).toHaveProperty('id')
  }
})

it('keeps whatever visitors type into a form on a landing page, and counts it as seen', async () => {
  const add = async (
    table: 'heraldo_audiences' | 'heraldo_forms' | 'heraldo_landing_pages',
    values: object,
  ) => {
    const row = { workspace_id, name: 'Firms', ...values } as never
    const { data } = await ann.client.from(table).insert(row).select().single()
    return data as unknown as { id: string; code: string }
  }
  await ann.client
    .from('heraldo_custom_fields')
    .insert({ workspace_id, name: 'website', label: 'Website', is_required: true })
  const { id: audience_id } = await add('heraldo_audiences', {})
  const fields = '["email","website"]'
  const { id } = await add('heraldo_forms', { audience_id, fields })
  await ann.client.from('heraldo_forms').update({ status: 'published' }).eq('id', id)
  const page = await add('heraldo_landing_pages', {
    slug: 'firms',
    sections: '["form"]',
    contents: [{ form_id: id }],
  })
  await ann.client.from('heraldo_landing_pages').update({ status: 'published' }).eq('id', page.id)

  expect(await visit({ page: page.code })).toMatchObject({ forms: [{ id }] })
  const values = { email: 'firm@x.example', website: 'https://firm.example' }
  expect((await visit({ submit: id, values, page: page.code })).status).toBe(200)
  const trapped = { ...values, email: 'program@x.example', 'your-website': 'buy' }
  expect((await visit({ submit: id, values: trapped })).status).toBe(200)
  const { data: readers } = await ann.client
    .from('heraldo_subscribers')
    .select('email, custom_fields')
    .in('email', [values.email, trapped.email])
  expect(readers).toEqual([{ email: values.email, custom_fields: { website: values.website } }])
  const { data: form } = await ann.client
    .from('heraldo_forms')
    .select('views, submissions, conversion_rate')
    .eq('id', id)
    .single()
  expect(form).toEqual({ views: 1, submissions: 1, conversion_rate: 100 })
})

it('takes sign-ups from strangers, and tells them nothing of others', async () => {
  const { data: audience } = await ann.client
    .from('heraldo_audiences')
    .insert({ workspace_id, name: 'News', double_optin: true })
    .select('id')
    .single()
  const form = {
    workspace_id,
    name: 'Footer',
    audience_id: audience!.id,
    fields: '["email","first_name"]',
  }
  const { data } = await ben.client.from('heraldo_forms').insert(form).select('id').single()
  expect((await visit({ form: data!.id })).status).toBe(404)
  await ben.client.from('heraldo_forms').update({ status: 'published' }).eq('id', data!.id)
  expect(await visit({ form: data!.id })).toMatchObject({ status: 200, company: 'Northwind' })

  const known = { workspace_id, email: 'gone@x.example', first_name: 'Gunnar' }
  await ann.client.from('heraldo_subscribers').insert(known)
  await ann.client.from('heraldo_suppressions').insert({ workspace_id, value: 'typo@x.example' })
  await backend.service
    .from('heraldo_suppressions')
    .insert({ workspace_id, value: 'gone@x.example', source: 'reader' })
  const sign = (email: string) => visit({ submit: data!.id, values: { email, first_name: 'Eve' } })
  const answers = [
    await sign('new@x.example'),
    await sign('gone@x.example'),
    await sign('typo@x.example'),
  ]
  expect(new Set(answers.map((one) => JSON.stringify(one))).size).toBe(1)
  expect((await sign('nobody')).status).toBe(422)
  const advert = { email: 'victim@x.example', first_name: 'Win at https://spam.example' }
  expect((await visit({ submit: data!.id, values: advert })).status).toBe(422)

  await run()
  expect(
    ['new', 'gone', 'typo'].map((name) => server.lettersTo(`${name}@x.example`).length),
  ).toEqual([1, 1, 0])
  const letter = server.lettersTo('gone@x.example')[0]!.replace(/=\r\n/g, '').replaceAll('=3D', '=')
  const reader = () =>
    ann.client
      .from('heraldo_subscribers')
      .select('first_name, unsubscribed_at')
      .eq('email', 'gone@x.example')
      .single()
  expect((await reader()).data).toEqual({
    first_name: 'Gunnar',
    unsubscribed_at: expect.any(String),
  })
  const key = /leave=([\w.-]+)/.exec(letter)![1]
  await backend
    .client()
    .functions.invoke('heraldo-reader', { body: { key, choices: { confirm: true } } })
  expect((await reader()).data?.unsubscribed_at).toBeNull()

  // Others of the same network have signed up as well.
  const { rows } = await backend.context.engine.asOwner((db) =>
    db.query<{ visitor: string }>(
      "select visitor from app.visits where about = 'sign-ups' limit 1",
    ),
  )
  const crowd = (count: number) =>
    backend.context.engine.asOwner((db) =>
      db.query('update app.visits set count = $2 where about = $3 and visitor = $1', [
        rows[0]!.visitor,
        count,
        'sign-ups',
      ]),
    )
  const statuses = []
  for (const count of [200, 300]) {
    await crowd(count)
    statuses.push((await sign(`guest${count}@x.example`)).status)
  }
  expect(statuses).toEqual([200, 429])
})

it('writes to nobody who never confirmed, whatever becomes of the list that asked', async () => {
  const { data: audience } = await ann.client
    .from('heraldo_audiences')
    .insert({ workspace_id, name: 'Asking', double_optin: true })
    .select('id')
    .single()
  await keyOf(ann, 'hrd_join', ['subscribers:write'])
  const signUp = { email: 'victim@x.example', tags: ['victim'], audience_id: audience!.id }
  const reader = await call('hrd_join', 'POST', 'subscribers', signUp)
  const { data: segment } = await ann.client
    .from('heraldo_segments')
    .insert({
      workspace_id,
      name: 'Victims',
      conditions: { conditions: [{ field: 'tags', operator: 'contains', value: 'victim' }] },
    })
    .select('id')
    .single()
  const { data: campaign } = await ben.client
    .from('heraldo_campaigns')
    .insert({ workspace_id, name: 'To them', segment_id: segment!.id })
    .select('id')
    .single()
  const reached = async () =>
    (await ben.client.rpc('heraldo_check_campaign', { p_campaign_id: campaign!.id })).data?.[0]
      ?.recipients
  expect(await reached()).toBe(0)
  const places = () => ben.client.from('heraldo_audience_subscribers')
  expect((await places().delete().eq('audience_id', audience!.id)).error).toBeNull()
  expect(await reached()).toBe(0)
  const again = { p_audience_id: audience!.id, p_subscriber_ids: [reader.id!] }
  expect((await ben.client.rpc('heraldo_add_to_audience', again)).data).toBe(1)
  expect(await reached()).toBe(0)
  const said = { confirmed_at: new Date().toISOString() }
  await backend.service
    .from('heraldo_audience_subscribers')
    .update(said)
    .eq('audience_id', audience!.id)
  expect(await reached()).toBe(1)
})

it('tells programs what happened, signed, and keeps a log that an editor can’t read', async () => {
  const heard: { headers: object; body: string }[] = []
  const receiver = createServer((request, response) => {
    let body = ''
    request.on('data', (part) => (body += part))
    request.on('end', () => {
      heard.push({ headers: request.headers, body })
      response.writeHead(heard.length === 1 ? 200 : 404).end('noted')
    })
  })
  await new Promise<void>((done) => receiver.listen(0, '127.0.0.1', done))
  const url = `http://127.0.0.1:${(receiver.address() as AddressInfo).port}/hook`
  const endpoint = {
    workspace_id,
    url,
    events: ['subscriber.created'],
    secret: 'whsec_0123456789abcdef',
  }
  const { data } = await ann.client
    .from('heraldo_webhook_endpoints')
    .insert(endpoint)
    .select('id')
    .single()
  await ann.client.from('heraldo_subscribers').insert({ workspace_id, email: 'fay@x.example' })
  await run()
  expect(JSON.parse(heard[0]!.body)).toMatchObject({
    event: 'subscriber.created',
    data: { subscriber: { email: 'fay@x.example' } },
  })
  expect(heard[0]!.headers).toHaveProperty('x-webhook-signature')

  const sample = {
    app: 'heraldo',
    workspace_id,
    webhook_id: data!.id,
    event: 'campaign.sent',
    data: { test: true },
  }
  const tested = await ann.client.functions.invoke('test-webhook', { body: sample })
  expect(tested.data).toMatchObject({
    status: 'failed',
    responseStatus: 404,
    errorMessage: 'HTTP 404',
  })
  settings.ALLOW_LOCAL_CALLS = 'false'
  const inside = await ann.client.functions.invoke('test-webhook', { body: sample })
  settings.ALLOW_LOCAL_CALLS = 'true'
  expect(inside.data).toMatchObject({ status: 'failed', responseStatus: null })
  expect(heard).toHaveLength(2)

  const logs = (user: TestUser) =>
    user.client.from('heraldo_webhook_logs').select('status, event_type').order('created_at')
  expect((await logs(ann)).data?.map(({ status }) => status)).toEqual([
    'success',
    'failed',
    'failed',
  ])
  expect((await logs(ben)).data).toEqual([])
  expect((await ann.client.from('heraldo_webhook_endpoints').select('secret')).error).not.toBeNull()
  receiver.close()
})

it('sees a milestone on the morning after, and mails it at eight, wherever the workspace is', async () => {
  for (const zone of ['Pacific/Kiritimati', 'Etc/GMT+12']) {
    const owner = await backend.user(zone.replace(/\W/g, ''))
    const far = await backend.workspace(owner)
    const wish = { event_key: 'subscriber_milestone', category: 'audience', email_enabled: true }
    await owner.client
      .from('heraldo_notification_preferences')
      .insert({ workspace_id: far, ...wish, digest_frequency: 'daily' })
      .throwOnError()
    // In one transaction, for which no day ends.
    await backend.context.engine.asOwner((db) =>
      db.exec(`do $$ declare v_today date := (now() at time zone '${zone}')::date; begin
        update public.workspaces set timezone = '${zone}' where id = '${far}';
        insert into public.heraldo_subscriber_daily_stats (workspace_id, date, total_subscribers, new_subscribers, unsubscribes)
        values ('${far}', v_today - 2, 90, 0, 0), ('${far}', v_today - 1, 110, 20, 0);
        perform app.heraldo_report('${far}', null);
      end $$`),
    )
    const { data } = await owner.client.from('heraldo_notifications').select('title, mail_at')
    expect(data).toEqual([{ title: 'You have 100 readers', mail_at: expect.any(String) }])
    const clock = { timeZone: zone, timeStyle: 'short', hourCycle: 'h23' } as const
    expect(new Date(data![0]!.mail_at!).toLocaleTimeString('en', clock)).toBe('08:00')
  }
})

it('raises an alert once, and tells each as they wish', async () => {
  await ben.client.from('heraldo_notification_preferences').insert({
    workspace_id,
    event_key: 'bounce_threshold',
    category: 'deliverability',
    is_muted: true,
  })
  const { data: campaign } = await ann.client
    .from('heraldo_campaigns')
    .insert({ workspace_id, name: 'News' })
    .select('id')
    .single()
  const dan = await backend.user('dan')
  const member = { workspace_id, user_id: dan.id }
  await backend.service.from('workspace_members').insert({ ...member, role: 'editor' })
  const counts = {
    workspace_id,
    campaign_id: campaign!.id,
    at: new Date().toISOString(),
    sent: 100,
    bounced: 6,
  }
  await backend.service.from('heraldo_counts').insert(counts)
  for (const _ of [1, 2])
    await backend.service.rpc('heraldo_check_alerts', { p_workspace_id: workspace_id })
  const { data } = await ben.client
    .from('heraldo_alert_notifications')
    .select('title, current_value, threshold_value')
  expect(data).toEqual([{ title: 'Many mails bounce', current_value: 6, threshold_value: 5 }])
  const notices = async (user: TestUser) =>
    (await user.client.from('heraldo_notifications').select('kind').eq('kind', 'bounce_threshold'))
      .data?.length
  expect([await notices(ann), await notices(ben), await notices(dan)]).toEqual([1, 0, 1])
  // Gone before the letter.
  await backend.service.from('workspace_members').delete().match(member)
  await run()
  expect(server.lettersTo(dan.email)).toEqual([])
  expect(
    server.lettersTo(ann.email).filter((text) => text.includes('Many mails bounce')),
  ).toHaveLength(1)
  expect(
    (
      await ben.client.from('heraldo_notification_preferences').insert({
        workspace_id,
        user_id: ann.id,
        event_key: 'campaign_sent',
        category: 'campaigns',
      })
    ).error,
  ).not.toBeNull()
})
