/*
 * Plays the life of newsletters against a test backend and a mail server that collects the
 * letters. The tests share one workspace, one user and the readers inserted at the start, and what
 * one test changes stays for the next. The first test counts letters by their position in the
 * server's list, so no reader may get mail before it. Some steps go through the user's client,
 * others straight to the database to bring about states that would otherwise take time.
 */
import { afterAll, beforeAll, expect, it } from 'vitest'
import {
  openTestBackend,
  type TestBackend,
  type TestUser,
} from '../../../../tests/ground/backend.ts'
import { openMailServer } from '../../../../tests/ground/mailServer.ts'

/** A shop with 20,000 readers. What its figures must say was worked out by hand. */
let backend: TestBackend
let server: Awaited<ReturnType<typeof openMailServer>>
let ann: TestUser
let workspace_id: string

// The mail server opens first because the backend is given its settings.
beforeAll(async () => {
  server = await openMailServer()
  backend = await openTestBackend({
    ...server.settings,
    ALLOW_LOCAL_CALLS: 'true',
    MAIL_FROM: 'Post <post@here.example>',
  })
  ann = await backend.user('ann')
  workspace_id = await backend.workspace(ann)
  await ann.client
    .from('heraldo_settings')
    .insert({
      workspace_id,
      company_name: 'Northwind',
      company_address: '1 Main St',
      cost_per_mail: 0.01,
      currency: 'EUR',
    })
    .throwOnError()
  await ann.client
    .from('heraldo_custom_fields')
    .insert({ workspace_id, name: 'city', label: 'City' })
    .throwOnError()
  // Every fourth lives in Bern, and eight of all like tea.
  await sql(
    `insert into public.heraldo_subscribers (workspace_id, email, tags, custom_fields, created_at)
    select $1, 'r' || n || '@x.example', case when n <= 8 then '{tea}'::text[] else '{}' end,
      jsonb_build_object('city', case when n % 4 = 0 then 'Bern' else 'Basel' end), now() - interval '1 year'
    from generate_series(1, 20000) n`,
    [workspace_id],
  )
})
afterAll(async () => {
  await backend.close()
  await server.close()
})

const sql = async <Row>(text: string, params?: unknown[]) =>
  (await backend.context.engine.asOwner((db) => db.query<Row>(text, params))).rows

/** Does what is due, and whatever an automation would do within minutes. */
async function run() {
  // Work that waits for later is made due at once. Several rounds are needed because one piece of
  // work can leave another behind, such as an automation whose mail must then be sent.
  for (let round = 0; round < 4; round += 1) {
    await sql(
      `update public.due_work set due_at = now() where status = 'waiting' and kind in ('heraldo-automation', 'heraldo-send', 'send-letters')`,
    )
    expect((await backend.service.functions.invoke('run-due-work')).error).toBeNull()
  }
}

/** Who of the readers got letters, one after the other. */
const mailed = () => server.letters.flatMap(({ to }) => (to.endsWith('@x.example') ? to : []))

type Rows = 'heraldo_campaigns' | 'heraldo_automations' | 'heraldo_segments'
async function add(table: Rows, values: object) {
  // The table is one of three, so no single row type fits and the check is switched off. The
  // workspace comes first, so values could replace it.
  const row = { workspace_id, ...values } as never
  const { data } = await ann.client.from(table).insert(row).select('id').single().throwOnError()
  return (data as { id: string }).id
}
/**
 * The query is returned unsent and goes out when awaited. Callers choose between throwOnError and
 * reading the error of a refused change.
 */
const change = (table: Rows | 'heraldo_custom_fields', id: string, values: object) =>
  ann.client
    .from(table)
    .update(values as never)
    .eq('id', id)

const content = { blocks: [{ type: 'text', content: { text: 'Hello from {{city}}' } }] }
/**
 * A rule with a single condition. Letter case doesn't matter to it: “bern” finds readers whose
 * city is “Bern”.
 */
const asks = (field: string, value: string) => ({
  logic: 'and',
  conditions: [{ field, operator: 'contains', value }],
})

/**
 * Filled by the first test. figures reads news, so it can be called only after that campaign was
 * added.
 */
let news: string
let teaLovers: string

/** What a campaign brought and cost, as its pages read it. */
async function figures() {
  const asked = { p_workspace_id: workspace_id, p_campaign_ids: [news] }
  const { data: counted } = await ann.client.rpc('heraldo_figures', asked).throwOnError()
  const { data: costs } = await ann.client
    .from('heraldo_costs')
    .select('currency, mails, cost')
    .eq('campaign_id', news)
  const { data: campaign } = await ann.client
    .from('heraldo_campaigns')
    .select('status, sent_at')
    .eq('id', news)
    .single()
  // One campaign was asked for, so its figures are in the first row.
  const { sent, delivered, opened, clicked } = counted![0]!
  return { sent, delivered, opened, clicked, costs, ...campaign }
}

it('mails nobody and moves no past figure when a segment, a field and a price change', async () => {
  // Matches r1 to r8, the readers who were given the tag at the start.
  teaLovers = await add('heraldo_segments', { name: 'Tea', conditions: asks('tags', 'tea') })
  const welcome = await add('heraldo_campaigns', {
    name: 'Welcome',
    subject: 'Welcome',
    content,
    is_automatic: true,
  })
  const automation = await add('heraldo_automations', {
    name: 'Welcome',
    trigger_type: 'segment_entry',
    trigger_config: { segment_id: teaLovers },
    nodes: [{ id: 'mail', type: 'email', label: 'Welcome', data: { campaign_id: welcome } }],
  })
  // The eight are in the segment already when the automation becomes active. Entering is what
  // triggers it, so they must get no welcome.
  await change('heraldo_automations', automation, { status: 'active' }).throwOnError()
  news = await add('heraldo_campaigns', {
    name: 'News',
    subject: 'News',
    content,
    segment_id: teaLovers,
  })
  await ann.client.rpc('heraldo_start_campaign', { p_campaign_id: news }).throwOnError()
  await run()
  // Eight mails at a cent each.
  const ledger = {
    ...{ sent: 8, delivered: 8, opened: 0, clicked: 0 },
    costs: [{ currency: 'EUR', mails: 8, cost: 0.08 }],
    ...{ status: 'sent', sent_at: expect.any(String) },
  }
  const before = await figures()
  expect(before).toEqual(ledger)
  // Eight letters are the newsletter alone. A welcome to those already in the segment would make
  // it sixteen.
  expect(mailed()).toHaveLength(8)

  // One who came to like tea a moment before is still welcomed; the 5,000 of the new condition aren't.
  await sql(
    `update public.heraldo_subscribers set tags = '{tea}' where email = 'r9@x.example' and workspace_id = $1`,
    [workspace_id],
  )
  // Every fourth of 20,000 makes 5,000 readers in Bern. r9 isn't among them, as 9 leaves a
  // remainder of 1, so his welcome can come only from the tag he got before this change.
  await change('heraldo_segments', teaLovers, {
    conditions: asks('custom_fields.city', 'bern'),
  }).throwOnError()
  const { data: field } = await ann.client.from('heraldo_custom_fields').select('id').single()
  // The name is what {{city}} and the segment's condition refer to, so changing it is refused. The
  // label may change.
  const renamed = await change('heraldo_custom_fields', field!.id, { name: 'town' })
  expect(renamed.error?.message).toContain('keeps its name')
  await change('heraldo_custom_fields', field!.id, { label: 'Town' }).throwOnError()
  // Comes after the segment was changed, since only now does “Tea” ask for the city and belong in
  // the list of what holds the field.
  const gone = await ann.client.from('heraldo_custom_fields').delete().eq('id', field!.id)
  expect(gone.error?.message).toContain('the email “Welcome”, the segment “Tea”, 20000 readers')
  // If past costs were worked out from today's price, the eight mails would now cost 40 USD
  // instead of 0.08 EUR.
  await ann.client
    .from('heraldo_settings')
    .update({ cost_per_mail: 5, currency: 'USD' })
    .eq('workspace_id', workspace_id)
    .throwOnError()
  await run()
  // Skips the eight letters of the newsletter; what remains must be the one welcome.
  expect(mailed().slice(8)).toEqual(['r9@x.example'])
  expect(server.lettersTo('r9@x.example')[0]).toContain('Hello from Basel')
  expect(await figures()).toEqual(before)
  // Whoever moves there now is meant.
  await sql(
    `update public.heraldo_subscribers set custom_fields = '{"city": "Bern"}' where email = 'r10@x.example'`,
  )
  // r10 lived in Basel, as 10 leaves a remainder of 2, and enters the segment by moving. Nine
  // letters came before his.
  await run()
  expect(mailed().slice(9)).toEqual(['r10@x.example'])
})

it('keeps the day and the readers of a newsletter that was cancelled, then sent to the rest', async () => {
  const bern = await add('heraldo_segments', { name: 'Few', conditions: asks('email', 'r1999') })
  const id = await add('heraldo_campaigns', {
    ...{ name: 'Twice', subject: 'Twice', content, segment_id: bern },
  })
  const start = () => ann.client.rpc('heraldo_start_campaign', { p_campaign_id: id }).throwOnError()
  // Puts each job into words, oldest first, so that both starts of the campaign can be compared in
  // order.
  const jobs = async () =>
    (
      await ann.client
        .from('heraldo_send_jobs')
        .select('status, processed, total_recipients')
        .eq('campaign_id', id)
        .order('created_at')
    ).data!.map((job) => `${job.status} ${job.processed} of ${job.total_recipients}`)
  // r1999 and r19990 to r19999 are eleven. Four letters have left when somebody stops it.
  const { data: job } = await start()
  // The job is led by hand from here on, because run would send all eleven letters before anybody
  // could stop it.
  await backend.service.rpc('heraldo_prepare_job', { p_job_id: job.id })
  // Asks again until nothing comes back, so that preparation has ended before the job begins.
  while ((await backend.service.rpc('heraldo_prepare_job', { p_job_id: job.id })).data);
  await backend.service.rpc('heraldo_begin_job', {
    p_job_id: job.id,
    p_mailing: { subject: 'Twice', html: '<p>Hello</p>' },
  })
  const written = `select from public.mail_letters where mailing_id = $1`
  // Letters are written one at a time, so the loop can stop at exactly four.
  while ((await sql(written, [job.id])).length < 4) {
    await sql(`select app.heraldo_more($1, 1)`, [job.id])
  }
  // The letters are marked as being sent and then reported as sent, without passing through the
  // mail server.
  const letters = await sql<{ id: string }>(
    `update public.mail_letters set status = 'sending' where mailing_id = $1 returning id`,
    [job.id],
  )
  const p_events = letters.map((letter) => ({ id: letter.id, event: 'sent' }))
  await backend.service.rpc('note_letters', { p_events }).throwOnError()
  const cancel = { p_campaign_id: id, p_action: 'cancel' }
  await ann.client.rpc('heraldo_change_campaign', cancel).throwOnError()
  // The total shrinks from eleven to the four who were reached, so the cancelled job claims nobody
  // else.
  expect(await jobs()).toEqual(['cancelled 4 of 4'])
  // A fixed day in the past shows later whether the second start overwrites it.
  await sql(`update public.heraldo_campaigns set sent_at = '2026-09-03' where id = $1`, [id])

  const remove = () => ann.client.from('heraldo_segments').delete().eq('id', bern)
  // A cancelled campaign can be started again and still needs its segment, so removing that is
  // refused until the rest is sent.
  expect((await remove()).error?.message).toContain('“Twice” can still go out')
  await start()
  await run()
  // Eleven less the four already reached leaves seven; nobody is counted twice.
  expect(await jobs()).toEqual(['cancelled 4 of 4', 'completed 7 of 7'])
  expect((await remove()).error).toBeNull()
  const { data: sent } = await ann.client
    .from('heraldo_campaigns')
    .select('status, sent_at, segment_id, former_target')
    .eq('id', id)
    .single()
  // The segment is gone, but its name stays with the campaign as text.
  expect(sent).toMatchObject({ status: 'sent', segment_id: null, former_target: 'Few' })
  expect(sent!.sent_at).toContain('2026-09-03')
  // A copy for the same readers goes to nobody, and not to all 20,000.
  const copy = await add('heraldo_campaigns', {
    ...{ name: 'Copy', subject: 'Copy', content, former_target: 'Few' },
  })
  const { error } = await ann.client.rpc('heraldo_start_campaign', { p_campaign_id: copy })
  expect(error?.message).toContain('no longer exists')
})

it.each([
  ['domain', '@Blocked.example', 'domain blocked.example'],
  ['email', '@blocked.example', 'domain blocked.example'],
  ['email', 'Kim@blocked.example', 'email kim@blocked.example'],
  ['email', 'blocked.example', undefined],
  ['domain', 'https://blocked.example/', undefined],
  ['domain', '*.blocked.example', undefined],
  ['domain', 'kim@blocked.example', undefined],
])('blocks the %s “%s” as %s', async (entry_type, value, expected) => {
  // Several cases end in the same entry, so each begins with an empty list.
  await ann.client.from('heraldo_suppressions').delete().eq('workspace_id', workspace_id)
  const { data, error } = await ann.client
    .from('heraldo_suppressions')
    .insert({ workspace_id, entry_type, value })
    .select('entry_type, value')
  // A refused insert gives no data, which makes this undefined, just as the table expects.
  expect(data?.map((row) => `${row.entry_type} ${row.value}`)[0]).toBe(expected)
  expect(error?.code).toBe(expected ? undefined : 'PT422')
})
