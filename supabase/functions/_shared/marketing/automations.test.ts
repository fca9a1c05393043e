/*
 * Runs mail automations end to end against a test backend and a mail server of its own, and judges
 * them mainly by the letters that arrive. A test writes its mails, starts an automation over steps
 * that name them, lets readers join, and calls pass() to move time on and do the work that has
 * come due. All tests share one workspace, whose readers stay from test to test, so each test
 * takes new addresses. Automations are paused after every test, or later readers would set off
 * earlier series.
 */
import { afterAll, afterEach, beforeAll, expect, it } from 'vitest'
import {
  openTestBackend,
  type TestBackend,
  type TestUser,
} from '../../../../tests/ground/backend.ts'
import { openMailServer } from '../../../../tests/ground/mailServer.ts'

let backend: TestBackend
let server: Awaited<ReturnType<typeof openMailServer>>
let ann: TestUser
let vic: TestUser
let workspace_id: string

// The mail server comes first because its settings go into the backend's environment. Closing runs
// the other way round, so that the backend is gone before the server it sends to.
beforeAll(async () => {
  server = await openMailServer()
  backend = await openTestBackend({
    ...server.settings,
    ALLOW_LOCAL_CALLS: 'true',
    MAIL_FROM: 'Post <post@here.example>',
  })
  ann = await backend.user('ann')
  vic = await backend.user('vic')
  // Vic is only a viewer here. The enrolment test relies on that when it expects his call to be
  // refused.
  workspace_id = await backend.workspace(ann, [[vic, 'viewer']])
  await ann.client
    .from('heraldo_settings')
    .insert({ workspace_id, company_name: 'Northwind', company_address: '1 Main St' })
})
afterAll(async () => {
  await backend.close()
  await server.close()
})

// Each test has its own automations.
afterEach(() => sql(`update public.heraldo_automations set status = 'paused'`))

/**
 * Queries run on the engine as the owner, not as one of the users, so tests can shift due times
 * and read rows directly.
 */
const sql = async <Row>(text: string, params?: unknown[]) =>
  (await backend.context.engine.asOwner((db) => db.query<Row>(text, params))).rows

/** Does whatever is due once so many days have passed. */
async function pass(days = 0) {
  // Nobody waits for real: the stored times move back instead. After pass(1) a reader with a wait
  // of 2 days still has one to go, and pass() with 0 days moves nobody's time and only does what
  // is due already.
  await sql(
    `update public.heraldo_automation_contacts set due_at = due_at - $1 * interval '1 day'`,
    [days],
  )
  // One round's work can leave more behind, such as letters that an automation wrote and that
  // still have to be sent. Six rounds let such chains run on within a single pass.
  for (let i = 0; i < 6; i++) {
    // Work that is set for a later moment is pulled to now, as the run would otherwise leave it
    // waiting. Only these two kinds are touched.
    await sql(
      `update public.due_work set due_at = now() where status = 'waiting' and kind in ('heraldo-automation', 'send-letters')`,
    )
    // A run that fails stops the test here, instead of showing up later as a missing letter that
    // is hard to explain.
    expect((await backend.service.functions.invoke('run-due-work')).error).toBeNull()
  }
}

/**
 * Inserts a row as Ann, under her own rights, and gives back its id. An insert that is refused
 * fails the test, so this serves only rows that must be accepted.
 */
async function add<T extends 'heraldo_campaigns' | 'heraldo_automations'>(
  table: T,
  values: object,
) {
  // The table is one of two, and no single row type fits both, hence the cast. A wrong column is
  // therefore noticed by the database and not by the type checker.
  const row = { workspace_id, ...values } as never
  const { data, error } = await ann.client.from(table).insert(row).select('id').single()
  expect(error).toBeNull()
  return (data as unknown as { id: string }).id
}

/**
 * The subject is also the name, and gotBy() tells letters apart by subject alone, so two mails in
 * one test need different ones.
 */
const mail = (subject: string) =>
  add('heraldo_campaigns', {
    name: subject,
    subject,
    is_automatic: true,
    content: { blocks: [{ type: 'text', content: { text: 'Dear {{first_name}}' } }] },
  })
/**
 * The id is more than a label: a reader's place in a series is kept by the id of a step, as the
 * test of a stopped run shows with 'w'.
 */
const sends = (id: string, campaign_id: string) => ({
  id,
  type: 'email',
  label: id,
  data: { campaign_id },
})
/**
 * No unit is given with the number. The tests reckon with days, matching what pass() takes.
 */
const waits = (id: string, delay_value: number) => ({
  id,
  type: 'delay',
  label: id,
  data: { delay_value },
})

/**
 * Adds the automation without a status and then switches it on by an update, as that is the change
 * which checks the steps. The trigger type stays 'segment_entry' for drip series too, whose config
 * names the real trigger, such as 'tag' or 'subscriber'.
 */
async function start(trigger_config: object, nodes: object[], trigger_type = 'segment_entry') {
  const id = await add('heraldo_automations', {
    name: 'Series',
    trigger_type,
    trigger_config,
    nodes,
  })
  expect((await change(id, { status: 'active' })).error).toBeNull()
  return id
}
/**
 * Returns the request without judging it, so that callers can expect either success or a refusal.
 * It is sent when somebody awaits it.
 */
const change = (id: string, values: object) =>
  ann.client
    .from('heraldo_automations')
    .update(values as never)
    .eq('id', id)

/**
 * The given values are spread last and so win over the defaults, including the first name.
 */
async function join(email: string, values: object = {}) {
  const row = { workspace_id, email, first_name: 'Kim', ...values }
  const { data, error } = await ann.client
    .from('heraldo_subscribers')
    .insert(row)
    .select('id')
    .single()
  expect(error).toBeNull()
  return data!.id
}
/**
 * Subjects come in the order in which the server lists the letters, and the tests compare that
 * order as well. An empty list means that nothing arrived.
 */
const gotBy = (email: string) =>
  server.lettersTo(email).map((letter) => /^Subject: (.*)$/m.exec(letter)?.[1])

it('takes readers through a series, moves nobody when its steps change, and ends it with a purchase', async () => {
  const [hello, tips, offer] = [await mail('Hello'), await mail('Tips'), await mail('Offer')]
  // Kept as a function because the deletion has to be tried after the series has started: it is
  // the running series that needs the mail.
  const taken = () => ann.client.from('heraldo_campaigns').delete().eq('id', offer)
  const steps = [
    sends('a', hello),
    waits('w1', 2),
    sends('b', tips),
    waits('w2', 3),
    sends('c', offer),
  ]
  const series = await start(
    { category: 'drip', trigger: 'subscriber', exit_condition: 'goal', goal: 'purchase.completed' },
    steps,
  )
  expect((await taken()).error?.message).toContain('An automation sends this email.')
  await join('ada@x.example')
  const bo = await join('bo@x.example')
  await pass()
  expect(gotBy('ada@x.example')).toEqual(['Hello'])
  // One of the two days of 'w1' is over, so 'Tips' must not come yet.
  await pass(1)
  expect(gotBy('ada@x.example')).toEqual(['Hello'])

  // The wait where both stand goes, and another mail comes before the first.
  const extra = sends('new', await mail('Never'))
  // The new order is new, a, b, w2, c. Both readers stood at 'w1', which is gone, and go on at 'b'
  // without the rest of their wait. They aren't taken back to 'new' either, so 'Never' reaches
  // nobody.
  expect((await change(series, { nodes: [extra, steps[0], ...steps.slice(2)] })).error).toBeNull()
  await pass()
  expect(gotBy('ada@x.example')).toEqual(['Hello', 'Tips'])

  const report = {
    key: 'purchase.completed',
    email: 'Bo@x.example',
    amount: 49.9,
    currency: 'EUR',
    external_id: 'order 1',
  }
  // The same purchase is reported twice under one external id and must count once: the revenue
  // below is 49.9 from 1 purchase, not 99.8 from 2. The address is written "Bo@", though the
  // reader joined as "bo@".
  for (const _ of [1, 2]) {
    const { error } = await backend.service.rpc('heraldo_report_event', {
      p_workspace_id: workspace_id,
      p_event: report,
    })
    expect(error).toBeNull()
  }
  // These three days end 'w2'. Ada gets the offer, while Bo has left through the purchase, which
  // is the goal of this series.
  await pass(3)
  expect([gotBy('ada@x.example'), gotBy('bo@x.example')]).toEqual([
    ['Hello', 'Tips', 'Offer'],
    ['Hello', 'Tips'],
  ])
  const { data } = await ann.client.rpc('heraldo_revenue', { p_workspace_id: workspace_id })
  expect(data).toEqual([{ campaign_id: null, currency: 'EUR', amount: 49.9, purchases: 1 }])
  const stats = await ann.client
    .from('heraldo_automations')
    .select('stats')
    .eq('id', series)
    .single()
  // Both count as completed: Ada came to the last step, and Bo reached the goal before it.
  expect(stats.data?.stats).toEqual({
    total_entries: 2,
    active_contacts: 0,
    completed: 2,
    conversion_rate: 100,
  })
  await ann.client.from('heraldo_subscribers').delete().eq('id', bo)
})

it('writes no mail twice when it is stopped between two steps', async () => {
  const series = await start({ category: 'drip', trigger: 'tag', tag: 'lead' }, [
    sends('a', await mail('Once')),
    waits('w', 1),
  ])
  await join('cy@x.example', { tags: ['lead'] })
  // Plays a run that takes the reader in hand and then stops before it settles anything. The pass
  // after it has to take the same reader again and send the mail.
  const taken = await backend.service.rpc('heraldo_take_contacts', { p_automation_id: series })
  const [{ id }] = (taken.data as { standing: [{ id: string }] }).standing
  await pass()
  // The one that was stopped comes back with what it had in hand.
  const { data: late } = await backend.service.rpc('heraldo_settle_contacts', {
    p_automation_id: series,
    p_act: { does: 'add_tag', value: 'doubled' },
    p_mailing: {},
    p_moves: [{ ids: [id], stood_at: null, state: 'completed', next: 'w' }],
  })
  expect([late, gotBy('cy@x.example')]).toEqual([0, ['Once']])
})

it('lets automations that set each other off come to rest', async () => {
  // The old tag goes before the new one comes. Adding the new one lets the reader into the other
  // automation, which swaps the tags back, and so on.
  const swap = (from: string, to: string) =>
    start(
      { tag: from },
      [
        { id: 'off', type: 'action', kind: 'remove_tag', label: '', config: { value: from } },
        { id: 'on', type: 'action', kind: 'add_tag', label: '', config: { value: to } },
      ],
      'tag_added',
    )
  await swap('ping', 'pong')
  await swap('pong', 'ping')
  const di = await join('di@x.example', { tags: ['ping'] })
  await pass()
  await pass()
  const rounds = await sql<{ round: number }>(
    'select round from public.heraldo_automation_contacts where subscriber_id = $1 order by round',
    [di],
  )
  // Rounds 0 to 5 make six entries, and there the chain ends. The second pass shows that it has
  // come to rest and isn't merely waiting for more runs.
  expect(rounds.map(({ round }) => round)).toEqual([0, 1, 2, 3, 4, 5])
})

it('switches on nothing with a gap, and welcomes nobody who came with a file or left', async () => {
  // The insert goes through although it asks for 'active' with no steps. It is the update after it
  // that is refused.
  const empty = await add('heraldo_automations', { name: 'Empty', status: 'active', nodes: [] })
  expect((await change(empty, { status: 'active' })).error?.message).toBe('Add a step first.')
  // This email step names no campaign, so there is nothing that it could send.
  const unwritten = [{ type: 'email', label: 'Hi', data: { subject: 'Hi' } }]
  expect((await change(empty, { status: 'active', nodes: unwritten })).error?.message).toBe(
    'Write this email first.',
  )

  const form_id = '00000000-0000-4000-8000-000000000000'
  const tags = [{ type: 'action', kind: 'add_tag', label: '', config: { value: 'new' } }]
  // The steps are complete this time, which leaves the form as the one thing to refuse: no form
  // has this id.
  const gone = {
    status: 'active',
    nodes: tags,
    trigger_type: 'form_submit',
    trigger_config: { form_id },
  }
  expect((await change(empty, gone)).error?.message).toBe(
    'The form that lets readers in no longer exists.',
  )

  await start({ category: 'drip' }, [sends('a', await mail('Welcome'))])
  const { error } = await ann.client.rpc('heraldo_import_rows', {
    p_workspace_id: workspace_id,
    p_job: { file_name: 'old.csv', total_rows: 1 },
    p_columns: ['email'],
    p_mode: 'skip',
    p_rows: [{ email: 'old@x.example' }],
  })
  expect(error).toBeNull()
  // This reader joins while the series is on and unsubscribes before any work is done, so a
  // welcome that was already due must still be held back.
  const left = await join('left@x.example')
  await ann.client
    .from('heraldo_subscribers')
    .update({ unsubscribed_at: new Date().toISOString() })
    .eq('id', left)
  await join('eve@x.example')
  await pass()
  expect(['old', 'left', 'eve'].map((name) => gotBy(`${name}@x.example`).length)).toEqual([0, 0, 1])
})

it('lets in whoever enters a segment or is enrolled, until a tag is taken away', async () => {
  const conditions = [{ field: 'tags', operator: 'contains', value: 'gold' }]
  const { data: segment } = await ann.client
    .from('heraldo_segments')
    .insert({ workspace_id, name: 'Gold', conditions: { groups: [{ logic: 'and', conditions }] } })
    .select('id')
    .single()
  // Carries the tag before the series starts. Being in the segment already isn't entering it, so
  // no mail comes.
  await join('before@x.example', { tags: ['gold'] })
  const steps = [sends('a', await mail('Gold')), waits('w', 1), sends('b', await mail('More gold'))]
  const exit = { exit_condition: 'tag_removed', exit_tag: 'gold' }
  const config = { category: 'drip', trigger: 'segment', segment_id: segment!.id, ...exit }
  const series = await start(config, steps)
  const removed = await ann.client.from('heraldo_segments').delete().eq('id', segment!.id)
  expect(removed.error?.message).toContain('The automation “Series” needs this.')
  const gus = await join('gus@x.example', { tags: ['gold'] })
  await pass()
  expect([gotBy('before@x.example'), gotBy('gus@x.example')]).toEqual([[], ['Gold']])

  const { data: audience } = await ann.client
    .from('heraldo_audiences')
    .insert({ workspace_id, name: 'Friends' })
    .select('id')
    .single()
  const p_audience_id = audience!.id
  const hal = await join('hal@x.example')
  const members = { p_audience_id, p_subscriber_ids: [gus, hal] }
  expect((await ann.client.rpc('heraldo_add_to_audience', members)).error).toBeNull()
  const enroll = { p_automation_id: series, p_audience_id }
  expect((await vic.client.rpc('heraldo_enroll_audience', enroll)).error).not.toBeNull()
  // Whoever is on the way already stays there.
  expect((await ann.client.rpc('heraldo_enroll_audience', enroll)).data).toBe(1)
  // Gus loses the tag during his wait and leaves before 'More gold'. Hal never had it and still
  // gets both mails: what ends the series is the loss of the tag, not its absence.
  await ann.client.from('heraldo_subscribers').update({ tags: [] }).eq('id', gus)
  // Two passes are needed for Hal. The first sends 'Gold' and starts his wait of a day, and only
  // the second can move that wait back.
  await pass(2)
  await pass(2)
  expect([gotBy('gus@x.example'), gotBy('hal@x.example')]).toEqual([
    ['Gold'],
    ['Gold', 'More gold'],
  ])
})

it('writes to nobody because somebody tidies up tags and fields', async () => {
  const steps = [sends('a', await mail('Tidy'))]
  // Neither reader fits any of these segments at first, since both have 'vip' and a city and
  // neither has 'drinks'. Each change further down would make one of them fit: without 'vip' both
  // do, with 'tea' turned into 'drinks' Ola does, and without a city both do.
  for (const [field, operator, value] of [
    ['tags', 'not_contains', 'vip'],
    ['tags', 'contains', 'drinks'],
    ['custom_fields.city', 'is_not_set', ''],
  ]) {
    const conditions = { logic: 'and', conditions: [{ field, operator, value }] }
    const { data: segment } = await ann.client
      .from('heraldo_segments')
      .insert({ workspace_id, name: `${field} ${value}`, conditions })
      .select('id')
      .single()
      .throwOnError()
    await start({ segment_id: segment.id }, steps)
  }
  const { data: city } = await ann.client
    .from('heraldo_custom_fields')
    .insert({ workspace_id, name: 'city', label: 'City' })
    .select('id')
    .single()
    .throwOnError()
  const bern = { custom_fields: { city: 'Bern' } }
  await join('ola@x.example', { tags: ['vip', 'tea'], ...bern })
  await join('pia@x.example', { tags: ['vip'], ...bern })
  await pass()
  // Pia comes to like drinks by herself, a moment before.
  await sql(
    `update public.heraldo_subscribers set tags = '{vip,drinks}' where email = 'pia@x.example'`,
  )
  // Without p_to the tag is taken away instead of renamed. A call may do just a part of the
  // readers and says whether more is left, so it is repeated until it returns nothing true.
  const change = async (p_from: string, p_to?: string) => {
    const asked = { p_workspace_id: workspace_id, p_from, p_to }
    while ((await ann.client.rpc('heraldo_change_tag', asked).throwOnError()).data);
  }
  await change('vip')
  await change('tea', 'drinks')
  await ann.client.rpc('heraldo_empty_field', { p_id: city.id }).throwOnError()
  await pass()
  // Pia's one mail comes from the drinks that she took to herself. The tidying adds none for her
  // and none for Ola.
  expect([gotBy('ola@x.example'), gotBy('pia@x.example')]).toEqual([[], ['Tidy']])
})

it('writes what is known of a reader as the workspace writes days and numbers', async () => {
  const fields = { since: 'date', spent: 'number', zip: 'text' }
  const rows = Object.entries(fields).map(([name, field_type]) => ({
    ...{ workspace_id, name, label: name, field_type },
  }))
  await ann.client.from('heraldo_custom_fields').insert(rows).throwOnError()
  const text = 'Since {{since}}: {{spent}} in {{zip}}'
  const campaign_id = await add('heraldo_campaigns', {
    ...{ name: 'Known', subject: 'Known', is_automatic: true },
    content: { blocks: [{ type: 'text', content: { text } }] },
  })
  await start({}, [sends('a', campaign_id)], 'subscriber_added')
  // The number is written without a mark for thousands, 1234,5 and not 1.234,5, although the
  // format has one. The zip code is text and keeps its leading zero.
  const known = { since: '2019-05-04', spent: 1234.5, zip: '01067' }
  for (const [date_format, number_format, written] of [
    ['dd.MM.yyyy', '1.234,56', 'Since 04.05.2019: 1234,5 in 01067'],
    ['d MMM yyyy', '1,234.56', 'Since 4 May 2019: 1234.5 in 01067'],
    ['MMM d, yyyy', '1,234.56', 'Since May 4, 2019: 1234.5 in 01067'],
  ] as const) {
    const p_changes = { date_format, number_format }
    const asked = { p_workspace_id: workspace_id, p_changes }
    await ann.client.rpc('change_notation', asked).throwOnError()
    const email = `${date_format.replace(/\W/g, '')}@x.example`
    await join(email, { custom_fields: known })
    await pass()
    expect(server.lettersTo(email)[0]).toContain(written)
  }
})

it('knows what readers bought before they joined', async () => {
  const asked = { type: 'condition', kind: 'event', config: { value: 'purchase.completed' } }
  const steps = [{ id: 'q', label: 'Bought?', ...asked }, sends('a', await mail('Buyers'))]
  await start({}, steps, 'subscriber_added')
  // The purchase is reported before anybody with this address exists, and in another case than the
  // one Ivy joins with. It has to be found all the same.
  const { error } = await backend.service.rpc('heraldo_report_event', {
    p_workspace_id: workspace_id,
    p_event: { key: 'purchase.completed', email: 'ivy@x.example' },
  })
  expect(error).toBeNull()
  await join('Ivy@x.example')
  await join('jo@x.example')
  await pass()
  // The condition lets Ivy on to the mail. Jo bought nothing and gets no further.
  expect([gotBy('Ivy@x.example'), gotBy('jo@x.example')]).toEqual([['Buyers'], []])
})

it('goes on with a tag that gets another name', async () => {
  const tag = { type: 'action', kind: 'remove_tag', label: '', config: { value: 'visitor' } }
  const trigger = { category: 'drip', trigger: 'tag', tag: 'visitor' }
  const series = await start(trigger, [sends('a', await mail('Hi')), { id: 'b', ...tag }])
  const kept = { workspace_id, name: 'For later', trigger_config: trigger, steps: [tag] }
  await ann.client.from('heraldo_automation_templates').insert(kept)
  const kit = await join('kit@x.example', { tags: ['old'] })
  // Nobody here carries 'visitor' when it is renamed, so what matters is where the name is written
  // down: in the trigger, in the step that removes it, and in the saved template.
  const renamed = { p_workspace_id: workspace_id, p_from: 'visitor', p_to: 'guest' }
  expect((await ann.client.rpc('heraldo_change_tag', renamed)).error).toBeNull()
  await ann.client
    .from('heraldo_subscribers')
    .update({ tags: ['old', 'guest'] })
    .eq('id', kit)
  await pass()
  const { data } = await ann.client
    .from('heraldo_subscribers')
    .select('tags, heraldo_automation_contacts(automation_id)')
    .eq('id', kit)
    .single()
  // Getting 'guest' let Kit into the series, and its last step then took away 'guest', not
  // 'visitor'. Only 'old' remains.
  expect(data).toEqual({
    tags: ['old'],
    heraldo_automation_contacts: [{ automation_id: series }],
  })
  const templates = ann.client.from('heraldo_automation_templates')
  expect((await templates.select('trigger_config, steps').single()).data).toEqual({
    trigger_config: { ...trigger, tag: 'guest' },
    steps: [{ ...tag, config: { value: 'guest' } }],
  })
})

it('means the same readers at every moment while a tag gets another name', async () => {
  // Of 310 readers 305 have the tag, enough that renaming it takes several calls. The 5 without it
  // are the ones that the segment means.
  const rows = Array.from({ length: 310 }, (_, i) => ({
    workspace_id,
    email: `r${i}@tag.example`,
    tags: i < 305 ? ['staff', 'x'] : ['x'],
  }))
  expect((await ann.client.from('heraldo_subscribers').insert(rows)).error).toBeNull()
  const conditions = [
    { field: 'email', operator: 'ends_with', value: '@tag.example' },
    { field: 'tags', operator: 'not_contains', value: 'Staff' },
  ]
  const { data: segment } = await ann.client
    .from('heraldo_segments')
    .insert({
      workspace_id,
      name: 'Guests',
      conditions: { groups: [{ logic: 'and', conditions }] },
    })
    .select('id')
    .single()
  const means = async () =>
    (await ann.client.rpc('heraldo_refresh_segment', { p_id: segment!.id })).data
  const renamed = { p_workspace_id: workspace_id, p_from: 'staff', p_to: 'team' }
  const found = [await means()]
  // The segment is counted between the calls, when some readers have 'team' already and others
  // still 'staff'. Both must count as the same tag, or the number would rise above 5 on the way.
  while ((await ann.client.rpc('heraldo_change_tag', renamed)).data) found.push(await means())
  // Makes sure that there was a halfway state to look at: the count before the start plus at least
  // three taken between calls. A rename done in one go would prove nothing here.
  expect(found.length).toBeGreaterThan(3)
  expect(new Set(found)).toEqual(new Set([5]))
  const [{ tags }] = (await sql<{ tags: string[] }>(
    `select tags from public.heraldo_subscribers where email = 'r0@tag.example'`,
  )) as [{ tags: string[] }]
  // The new name stands where the old one stood, before 'x'.
  expect(tags).toEqual(['team', 'x'])
})
