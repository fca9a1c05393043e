/*
 * Runs the marketing side of the database and its due work against a test backend and a local mail
 * server, and checks the letters, figures, limits and refusals that come out. One workspace with
 * forty readers is carried through the whole sequence, so the tests depend on their order: sends,
 * opens and counts left by one are part of the numbers a later one expects. Work planned for later
 * is pulled forward with run, and the passing of days is imitated by changing rows through sql.
 * Ann, ben and vic act through their own clients, so that their differing rights are tested along
 * the way.
 */
import { afterAll, beforeAll, expect, it } from 'vitest'
import {
  openTestBackend,
  type TestBackend,
  type TestUser,
} from '../../../../tests/ground/backend.ts'
import { openMailServer } from '../../../../tests/ground/mailServer.ts'

let backend: TestBackend
let server: Awaited<ReturnType<typeof openMailServer>>
/**
 * Ann creates the workspace, ben is an editor in it and vic a viewer. Where one of them is
 * refused, the tests expect 42501, the Postgres code for insufficient privilege.
 */
let ann: TestUser
let ben: TestUser
let vic: TestUser
let workspaceId: string

beforeAll(async () => {
  // The mail server has to be open first, because its settings are part of what the backend is
  // started with.
  server = await openMailServer()
  backend = await openTestBackend({
    ...server.settings,
    ALLOW_LOCAL_CALLS: 'true',
    // Nobody answers there, which says nothing about a domain.
    DNS_SERVER: '127.0.0.1:9',
    MAIL_FROM: 'Post <post@here.example>',
  })
  ann = await backend.user('ann')
  ben = await backend.user('ben')
  vic = await backend.user('vic')
  workspaceId = await backend.workspace(ann, [
    [ben, 'editor'],
    [vic, 'viewer'],
  ])
  await ann.client
    .from('heraldo_settings')
    .insert({ workspace_id: workspaceId, company_name: 'Northwind', company_address: '1 Main St' })
  // Whoever runs the system writes to as many as they like.
  await sql(`insert into public.user_roles (user_id, role) values ($1, 'super_admin')`, [ann.id])
})
afterAll(async () => {
  await backend.close()
  await server.close()
})

/**
 * Goes to the database directly instead of through a user's client, for states that the tests
 * can't reach by waiting, such as a click forty days ago. The setup above may use it although it
 * is defined later, since that callback runs only once the whole module has been evaluated.
 */
const sql = async <Row>(text: string, params?: unknown[]) =>
  (await backend.context.engine.asOwner((db) => db.query<Row>(text, params))).rows

/** Does the work that is due, and what else is named, whenever that would be. */
async function run(kinds = '') {
  // Only work that still waits is moved. Letters and campaign sends are included whatever is
  // named, since most tests look at the mail that results; further kinds are given in one string,
  // separated by spaces.
  await sql(
    `update public.due_work set due_at = now() where status = 'waiting' and (kind = 'send-letters' or kind = 'heraldo-send' or kind = any (string_to_array($1, ' ')))`,
    [kinds],
  )
  expect((await backend.service.functions.invoke('run-due-work')).error).toBeNull()
}

/**
 * With 40 this makes r1 to r40, and with 10 from 101 it makes r101 to r110. The series includes
 * both ends, hence the minus one.
 */
const addReaders = (count: number, from = 1) =>
  sql(
    `insert into public.heraldo_subscribers (workspace_id, email) select $1, 'r' || n || '@x.example' from generate_series($2::int, $3::int) n`,
    [workspaceId, from, from + count - 1],
  )

/**
 * The name doubles as the subject, and sentWith finds a campaign's letters by it, so each campaign
 * needs a name of its own. What is given in values comes last and replaces the defaults. Starting
 * alone delivers nothing the tests could read yet: they call run afterwards.
 */
async function start(name: string, values: object = {}) {
  const row = {
    workspace_id: workspaceId,
    name,
    subject: name,
    content: { blocks: [{ type: 'text', content: { text: 'Hello' } }] },
    ...values,
  }
  const { data } = await ann.client.from('heraldo_campaigns').insert(row).select('id').single()
  const { error } = await ann.client.rpc('heraldo_start_campaign', { p_campaign_id: data!.id })
  expect(error).toBeNull()
  return data!.id
}
/**
 * The carriage return ends the header line, so a subject that merely begins with the same words
 * doesn't match. Somebody who got two letters appears twice, which lets the tests notice doubles.
 */
const sentWith = (subject: string) =>
  server.letters.filter(({ text }) => text.includes(`Subject: ${subject}\r`)).map(({ to }) => to)

it('tries two subject lines on a part, and sends everybody else the better one, once each', async () => {
  await addReaders(40)
  const test = {
    is_on: true,
    subjects: ['Second line'],
    // Programs may write parts of them.
    sample_percent: 49.6,
    hours: 3.5,
    criteria: 'open_rate',
  }
  const id = await start('First line', { ab_config: test })
  await run()
  // 49.6 percent of 40 readers is 19.84, so twenty letters go out, ten with each subject. The
  // other twenty readers wait for the result.
  expect([sentWith('First line').length, sentWith('Second line').length]).toEqual([10, 10])
  const status = async () =>
    (
      await sql<{ status: string }>('select status from public.heraldo_campaigns where id = $1', [
        id,
      ])
    )[0]!.status
  expect(await status()).toBe('sending')

  // Four of the ten letters with the second subject are opened and none with the first, which
  // decides the test by open rate.
  const opened = await sql<{ id: string }>(
    `select s.id from public.heraldo_sends s join public.heraldo_ab_variants v on v.id = s.variant_id where v.variant_label = 'B' limit 4`,
  )
  const p_events = opened.map((letter) => ({
    id: letter.id,
    event: 'opened',
    device: 'mobile',
    country: 'IN',
  }))
  expect((await backend.service.rpc('note_letters', { p_events })).error).toBeNull()
  const [row] = await sql<{ id: string }>('select id from public.heraldo_ab_tests')
  // A viewer sees the campaign but may not cut its test short.
  expect((await vic.client.rpc('heraldo_end_test', { p_test_id: row!.id })).error?.code).toBe(
    '42501',
  )

  // Pulls the end of the test forward from its 3.5 hours. The second call gives the letters to
  // everybody else their turn.
  await run('heraldo-test')
  await run()
  // Ten from the sample and the twenty who waited make 30. Together with the ten first lines that
  // is 40 letters, and 40 different addresses among them prove that nobody got both.
  expect(sentWith('Second line')).toHaveLength(30)
  expect(new Set([...sentWith('First line'), ...sentWith('Second line')]).size).toBe(40)
  expect(await status()).toBe('sent')
  const variants = await ben.client
    .from('heraldo_ab_variants')
    .select('sends, opens, is_winner')
    .order('variant_label')
  expect(variants.data).toEqual([
    { sends: 10, opens: 0, is_winner: false },
    { sends: 10, opens: 4, is_winner: true },
  ])
})

it('keeps to the day’s limit of a young domain, and writes to the keenest first', async () => {
  // Two readers stand out clearly, and the limit below is two a day, so the first day's letters
  // show whether the order follows the score.
  await sql(
    `update public.heraldo_subscribers set engagement_score = case when email in ('r7@x.example', 'r9@x.example') then 90 else 10 end`,
  )
  await ann.client
    .from('heraldo_settings')
    .update({ sender_email: 'news@young.example' })
    .eq('workspace_id', workspaceId)
  const domain = { workspace_id: workspaceId, domain: 'young.example' }
  expect((await ben.client.from('heraldo_domain_reputation').insert(domain)).error?.code).toBe(
    '42501',
  )
  // Even ann, who may add the domain, can't choose its limit herself: the same insert without that
  // column succeeds next.
  expect(
    (
      await ann.client
        .from('heraldo_domain_reputation')
        .insert({ ...domain, daily_send_limit: 1e6 })
    ).error?.code,
  ).toBe('42501')
  const { data } = await ann.client
    .from('heraldo_domain_reputation')
    .insert(domain)
    .select('id')
    .single()
  expect(
    (await ben.client.rpc('heraldo_move_warmup', { p_domain_id: data!.id, p_action: 'start' }))
      .error?.code,
  ).toBe('42501')
  // The result of a DKIM check can't be written by hand either, not even by somebody who may add
  // and warm up the domain.
  expect(
    (
      await ann.client
        .from('heraldo_domain_reputation')
        .update({ dkim_status: 'pass' })
        .eq('id', data!.id)
    ).error?.code,
  ).toBe('42501')

  // Start and target are both two, so the limit is two on whichever day of the plan the test
  // looks.
  const plan = {
    workspace_id: workspaceId,
    name: 'Two a day',
    sender_domain: 'young.example',
    daily_volume_start: 2,
    daily_volume_target: 2,
    total_days: 30,
    status: 'active',
  }
  expect((await ben.client.from('heraldo_warmup_plans').insert(plan)).error?.code).toBe('42501')
  expect((await ann.client.from('heraldo_warmup_plans').insert(plan)).error).toBeNull()
  await run('heraldo-domains')
  const limited = await ann.client
    .from('heraldo_domain_reputation')
    .select('daily_send_limit, warmup_status')
    .single()
  expect(limited.data).toEqual({ daily_send_limit: 2, warmup_status: 'warming' })

  // As long as nobody has proven the address, the mail comes from the server's own.
  const unproven = await start('At once')
  const check = async (p_campaign_id: string) =>
    (await ben.client.rpc('heraldo_check_campaign', { p_campaign_id }).single()).data
  // The limit belongs to young.example. As the letters don't come from there yet, the check
  // reports no limit and names the address that lacks proof.
  expect(await check(unproven)).toMatchObject({
    per_day: null,
    unproven_sender: 'news@young.example',
  })
  await run()
  expect(sentWith('At once')).toHaveLength(40)
  // Proves the address by a row of its own, without the mailed code that a later test goes
  // through. From here on the domain's limit holds, as the same check then shows.
  await sql(
    `insert into public.mail_senders (workspace_id, address, proven_at) values ($1, 'news@young.example', now())`,
    [workspaceId],
  )
  expect(await check(unproven)).toMatchObject({ per_day: 2, unproven_sender: null })

  await start('Slowly')
  await run()
  const first = sentWith('Slowly')
  // Sorted, because only who comes first matters, not which of the two equally keen readers leads.
  expect(first.slice(0, 2).sort()).toEqual(['r7@x.example', 'r9@x.example'])
  expect(first.length).toBeLessThan(40)
  // The query is only built here and is sent when it is awaited below. It asks for a single row,
  // so it also requires that exactly one job is still sending.
  const waits = ben.client.from('heraldo_send_jobs').select('error_message').eq('status', 'sending')
  expect((await waits.single()).data!.error_message).toContain('limit for a day')
  // The next day.
  await sql(`delete from app.mail_counts`)
  // With the day's counts gone the campaign goes on by itself, without being started again.
  await run()
  expect(sentWith('Slowly').length).toBeGreaterThan(first.length)
  // Without plan and domain there is no limit left, so the next run sends the rest. It also clears
  // the way for the next test, which expects one plan and one domain.
  await ann.client.from('heraldo_warmup_plans').delete().eq('name', 'Two a day')
  await ann.client.from('heraldo_domain_reputation').delete().eq('id', data!.id)
  await run()
  expect(sentWith('Slowly')).toHaveLength(40)
})

it('stops a warm-up over its threshold, until somebody lets it go on', async () => {
  const plan = {
    workspace_id: workspaceId,
    name: 'Careful',
    sender_domain: 'young.example',
    status: 'active',
  }
  // No domain is added here, although the test before deleted its own; one is there once the work
  // on domains has run, and the checks below read it.
  await ann.client.from('heraldo_warmup_plans').insert(plan)
  await run('heraldo-domains')
  const id = await start('To a bad list')
  await run()
  const letters = await sql<{ id: string }>(
    'select id from public.heraldo_sends where campaign_id = $1 limit 4',
    [id],
  )
  // Four soft bounces are enough here to carry the domain over the threshold.
  const p_events = letters.map((letter) => ({ id: letter.id, event: 'bounced', bounce: 'soft' }))
  await backend.service.rpc('note_letters', { p_events })
  await run('heraldo-domains')
  // Gives the state of the domain first and that of its plan second. Both are read with single,
  // which fails unless there is exactly one row, so leftovers of other tests would show here.
  const now = async () => {
    const rows = ann.client.from('heraldo_domain_reputation').select('warmup_status')
    return [
      (await rows.single()).data!.warmup_status,
      (await ann.client.from('heraldo_warmup_plans').select('status').single()).data!.status,
    ]
  }
  expect(await now()).toEqual(['paused', 'paused'])
  // The bounces are still on record when the plan is set active again. That the next run leaves it
  // active shows that somebody's decision outweighs the same old figures.
  await ann.client.from('heraldo_warmup_plans').update({ status: 'active' }).eq('name', 'Careful')
  await run('heraldo-domains')
  expect(await now()).toEqual(['warming', 'active'])
  // Pausing by hand reaches the domain as well, through the same run.
  await ann.client.from('heraldo_warmup_plans').update({ status: 'paused' }).eq('name', 'Careful')
  await run('heraldo-domains')
  expect(await now()).toEqual(['paused', 'paused'])
  await ann.client.from('heraldo_warmup_plans').delete().eq('name', 'Careful')
  await run('heraldo-domains')
  const alone = await ann.client
    .from('heraldo_domain_reputation')
    .select('warmup_status, daily_send_limit')
    .single()
  // A domain whose plan is deleted doesn't stay paused: it goes on warming up without one, at 50 a
  // day here.
  expect(alone.data).toEqual({ warmup_status: 'warming', daily_send_limit: 50 })
  await ann.client.from('heraldo_domain_reputation').delete().eq('domain', 'young.example')
})

it('takes an address for somebody’s own once the code that was mailed there comes back', async () => {
  const row = {
    workspace_id: workspaceId,
    name: 'News',
    from_name: 'Northwind',
    from_email: 'hello@own.example',
    status: 'verified',
    is_default: true,
  }
  const { data } = await ben.client
    .from('heraldo_sender_identities')
    .insert(row)
    .select('id, status')
    .single()
  // The insert asked for verified, but the status isn't the user's to choose.
  expect(data!.status).toBe('pending')
  const p_id = data!.id
  // Whatever this update does to the row, the address must not count as proven afterwards; the
  // query below looks for that in mail_senders, where proof is kept.
  await ben.client.from('heraldo_sender_identities').update({ status: 'verified' }).eq('id', p_id)
  expect(
    await sql(
      `select 1 from public.mail_senders where proven_at is not null and address = 'hello@own.example'`,
    ),
  ).toEqual([])
  expect((await vic.client.rpc('heraldo_mail_sender_code', { p_id })).error?.code).toBe('42501')
  expect((await ben.client.rpc('heraldo_mail_sender_code', { p_id })).data).toBe(
    'hello@own.example',
  )
  await run()
  // The code is only known from the letter itself, which is why run has to deliver it first.
  const code = /Subject: Your code is (\d{6})/.exec(server.lettersTo('hello@own.example')[0]!)![1]!
  const verify = async (p_code: string) =>
    (await ben.client.rpc('heraldo_verify_sender', { p_id, p_code })).data
  const status = async () =>
    (await ben.client.from('heraldo_sender_identities').select('status').single()).data?.status
  // A wrong code marks the identity as failed, but the right one is still accepted after it.
  expect([await verify('nothing'), await status()]).toEqual([false, 'failed'])
  expect([await verify(code), await status()]).toEqual([true, 'verified'])
  await start('From us')
  await run()
  // The last letter to r1 is the one from the campaign just sent. It carries the name and address
  // of the default identity, no longer the address in the settings.
  expect(server.lettersTo('r1@x.example').at(-1)).toContain('From: Northwind <hello@own.example>')
  const second = { ...row, name: 'Events', from_email: 'events@own.example' }
  expect((await ben.client.from('heraldo_sender_identities').insert(second)).error).toBeNull()
  const usual = await ben.client
    .from('heraldo_sender_identities')
    .select('name')
    .eq('is_default', true)
  // Both were inserted as the default. The later one takes over, so there is only one at a time.
  expect(usual.data).toEqual([{ name: 'Events' }])
})

it('counts a reader who was quicker than the mail server’s answer', async () => {
  // Takes a letter back to the state before the server had answered. The send and the letter in
  // mail_letters share one id, so both can be reset with it.
  const [letter] = await sql<{ id: string; campaign_id: string }>(
    `update public.heraldo_sends set sent_at = null, delivered_at = null, status = 'waiting'
    where id = (select id from public.heraldo_sends where opened_at is null and sent_at is not null limit 1) returning id, campaign_id`,
  )
  const { id, campaign_id } = letter!
  // Without the campaign's earlier counts the figures below come from this one letter alone.
  await sql('delete from public.heraldo_counts where campaign_id = $1', [campaign_id])
  await sql(`update public.mail_letters set status = 'sending' where id = $1`, [id])
  // Told one after the other and in the wrong order on purpose: the opening arrives before the
  // news that the letter was sent. Each must still be counted exactly once.
  for (const event of ['opened', 'sent']) {
    await backend.service.rpc('note_letters', { p_events: [{ id, event }] })
  }
  const figures = await vic.client.rpc('heraldo_figures', {
    p_workspace_id: workspaceId,
    p_campaign_ids: [campaign_id],
  })
  expect(figures.data).toMatchObject([{ sent: 1, delivered: 1, opened: 1, opens: 1 }])
})

it('counts the same days for everyone, and hours by the clock of whoever looks', async () => {
  await ann.client.from('workspaces').update({ timezone: 'Asia/Kolkata' }).eq('id', workspaceId)
  await sql('delete from public.heraldo_counts')
  const [campaign] = await sql<{ id: string }>('select id from public.heraldo_campaigns limit 1')
  // Kolkata is five and a half hours ahead of UTC, so 18:00 is 23:30 there and 18:30 is midnight.
  // The two rows lie half an hour apart but on different days.
  await sql(
    `insert into public.heraldo_counts (campaign_id, workspace_id, at, sent, delivered, opened, opens) values
      ($1, $2, '2027-03-01 18:00Z', 100, 98, 40, 10), ($1, $2, '2027-03-01 18:30Z', 50, 50, 5, 35)`,
    [campaign!.id, workspaceId],
  )
  // Rows by day have a day; those by hour are labelled with weekday and hour instead, so '1 13' is
  // Monday from 13:00.
  const by = async (p_by: string, p_timezone?: string) =>
    (
      await vic.client.rpc('heraldo_figures', { p_workspace_id: workspaceId, p_by, p_timezone })
    ).data!.map((row) => [row.day ?? `${row.weekday} ${row.hour}`, row.sent, row.opens])
  expect(await by('day')).toEqual([
    ['2027-03-01', 100, 10],
    ['2027-03-02', 50, 35],
  ])
  // In New York the two rows fall at 13:00 and 13:30 on the same Monday, so they add up to 150
  // sent and 45 opens.
  expect(await by('hour', 'America/New_York')).toEqual([['1 13', 150, 45]])
  expect(await by('hour', 'Asia/Kolkata')).toEqual([
    ['1 23', 100, 10],
    ['2 0', 50, 35],
  ])
})

it('looks at every reader, and counts the list from them', async () => {
  await run('heraldo-look')
  expect(
    (await vic.client.rpc('heraldo_freshen', { p_workspace_id: workspaceId })).error,
  ).toBeNull()
  await run('heraldo-look')
  const { data } = await vic.client.from('heraldo_audience_figures').select('figures').single()
  const total = await sql<{ n: number }>(
    'select count(*)::int as n from public.heraldo_subscribers',
  )
  // Five campaigns to forty readers make 200 sends. The five active readers fit the four who
  // opened the second subject line and the one who was quicker than the mail server.
  expect(data!.figures).toMatchObject({
    stages: [
      { stage: 'new', engagement: 0 },
      { stage: 'active', count: 5 },
    ],
    tags: [{ tag: null, readers: total[0]!.n, sends: 200 }],
  })
  const freshen = async () =>
    (await vic.client.rpc('heraldo_freshen', { p_workspace_id: workspaceId })).data
  // Nothing has changed since the last look, so there is nothing to freshen. Ten new readers
  // change that.
  expect(await freshen()).toBe(false)
  await addReaders(10, 101)
  expect(await freshen()).toBe(true)
  // A month after the first mail it shows how people read.
  const ranked = () => vic.client.rpc('heraldo_rank_readers', { p_workspace_id: workspaceId })
  expect((await ranked()).data).toEqual([])
  await sql(
    `update public.heraldo_sends set sent_at = now() - interval '40 days' where campaign_id = (select campaign_id from public.heraldo_sends order by sent_at limit 1)`,
  )
  await run('heraldo-look')
  // The two underscores stand for exactly two characters, so this removes r101 to r110 and leaves
  // r10 to r19. The total is 40 again without another look.
  await sql(`delete from public.heraldo_subscribers where email like 'r1__@x.example'`)
  expect((await ranked()).data![0]).toMatchObject({
    total: 40,
    reader: { opens: 1, grade: expect.any(String) },
  })
  expect(
    (await ben.client.from('heraldo_reader_figures').delete().gt('score', 0)).error?.code,
  ).toBe('42501')
})

it('knows how the list grew, also on days on which this machine was off', async () => {
  await sql(
    `update public.heraldo_subscribers set created_at = now() - case when email in ('r1@x.example', 'r2@x.example') then 3 else 5 end * interval '1 day'`,
  )
  // Thirty-eight readers joined five days ago and two more three days ago; one of the forty left
  // two days ago. That gives the totals 38, 38, 40, 39 and 39 expected below.
  await sql(
    `update public.heraldo_subscribers set unsubscribed_at = now() - interval '2 days' where email = 'r9@x.example'`,
  )
  // Another day may begin meanwhile.
  const days = async () =>
    (await vic.client.rpc('heraldo_list_days', { p_workspace_id: workspaceId }))
      .data!.slice(0, 5)
      .map((day) => [day.total_subscribers, day.new_subscribers, day.unsubscribes])
  const expected = [
    [38, 38, 0],
    [38, 0, 0],
    [40, 2, 0],
    [39, 0, 1],
    [39, 0, 0],
  ]
  expect(await days()).toEqual(expected)
  // Throws away what was kept for each day. The work then has to fill in the missing days from the
  // readers themselves and arrive at the same numbers.
  await sql('delete from public.heraldo_subscriber_daily_stats')
  await run('heraldo-daily')
  const kept = await sql('select date from public.heraldo_subscriber_daily_stats')
  expect(kept.length).toBeGreaterThan(4)
  expect(await days()).toEqual(expected)
  // Lets r9 back in, so that later tests start with a reader who hasn't left.
  await sql(`update public.heraldo_subscribers set unsubscribed_at = null`)
})

it('writes down who left, and lets nobody rewrite it', async () => {
  const log = () => ben.client.from('heraldo_compliance_log')
  const [letter] = await sql<{ id: string }>(
    `select id from public.heraldo_sends where email = 'r3@x.example' limit 1`,
  )
  await backend.service.rpc('note_letters', {
    p_events: [{ id: letter!.id, event: 'left', by: 'one_click' }],
  })
  const left = await log().select('id, event_type').eq('subscriber_email', 'r3@x.example')
  expect(left.data).toMatchObject([{ event_type: 'unsubscribe_processed' }])
  const id = left.data![0]!.id
  expect((await log().update({ description: 'Nothing happened' }).eq('id', id)).error?.code).toBe(
    '42501',
  )
  // An upsert on an existing id would be a way around the refused update, so it is tried
  // separately.
  expect(
    (await log().upsert({ id, workspace_id: workspaceId, event_type: 'x', description: 'y' })).error
      ?.code,
  ).toBe('42501')
  // Deleting gives no error but finds no row it may delete, so the answer is empty and the entry
  // stays.
  expect((await log().delete().eq('id', id).select()).data).toEqual([])
  const own = {
    workspace_id: workspaceId,
    event_type: 'policy_violation',
    severity: 'critical',
    description: 'A list was bought',
  }
  // Nobody may add an entry that is already resolved, or say who resolved it. The function used
  // below fills in the name of whoever calls it.
  expect((await log().insert({ ...own, resolved: true, resolved_by: 'admin' })).error?.code).toBe(
    '42501',
  )
  const added = await log().insert(own).select('id').single()
  expect((await ben.client.rpc('heraldo_resolve_event', { p_id: added.data!.id })).error).toBeNull()
  const resolved = await log().select('resolved, resolved_by').eq('id', added.data!.id).single()
  expect(resolved.data).toMatchObject({
    resolved: true,
    resolved_by: expect.stringMatching(/ben/i),
  })
  const [reader] = await sql<{ id: string }>(
    `select id from public.heraldo_subscribers where email = 'r3@x.example'`,
  )
  // The reader left by their own click, so not even an editor can put them back on the list.
  expect(
    (await ben.client.rpc('heraldo_reactivate', { p_subscriber_id: reader!.id })).error?.message,
  ).toContain('only they can come back')
})

it('counts somebody once who leaves by several old mails, and again once they came back', async () => {
  const mails = await sql<{ id: string }>(
    `select id from public.heraldo_sends where email = 'r12@x.example' order by id limit 4`,
  )
  const [first, second, third, fourth] = mails.map(({ id }) => id)
  // Reports the letters as left, all in one call, and gives the sum over all campaigns. Without
  // ids it changes nothing and just reads the sum, which is how the starting value is taken.
  const leave = async (...ids: (string | undefined)[]) => {
    const p_events = ids.map((id) => ({ id, event: 'left' }))
    expect((await backend.service.rpc('note_letters', { p_events })).error).toBeNull()
    const [found] = await sql<{ n: number }>(
      `select sum(unsubscribed)::int as n from public.heraldo_counts`,
    )
    return found!.n
  }
  const before = await leave()
  // A mailbox tells of several at once.
  expect(await leave(first, second)).toBe(before + 1)
  expect(await leave(third)).toBe(before + 1)
  // Coming back through the first letter makes the reader somebody who can leave again. The fourth
  // letter therefore counts, for two in all, while the third did not.
  const back = { p_letter_id: first!, p_choices: { back: true } }
  expect((await backend.service.rpc('heraldo_save_choices', back)).error).toBeNull()
  expect(await leave(fourth)).toBe(before + 2)
})

it('exports a list in pieces that make one file, and renews reports', async () => {
  const rows = async (format: string) => {
    const row = { workspace_id: workspaceId, export_type: 'subscribers', format }
    const { data } = await ben.client.from('heraldo_exports').insert(row).select('id').single()
    await run('heraldo-export')
    const job = await vic.client.from('heraldo_exports').select().eq('id', data!.id).single()
    expect(job.data).toMatchObject({ status: 'completed', total_rows: 40 })
    // Pieces are numbered from 1 and joined without anything between them. One piece needn't be
    // valid by itself; only the whole has to parse.
    const pieces = await Promise.all(
      Array.from({ length: job.data!.parts }, async (_, part) =>
        (
          await vic.client.storage
            .from('heraldo-exports')
            .download(`${workspaceId}/${data!.id}/${part + 1}`)
        ).data!.text(),
      ),
    )
    return pieces.join('')
  }
  // Forty readers and a line of headings, with no line break at the end.
  expect((await rows('csv')).split('\n')).toHaveLength(41)
  expect(JSON.parse(await rows('json'))).toHaveLength(40)

  const report = {
    workspace_id: workspaceId,
    name: 'Weekly',
    is_scheduled: true,
    schedule_cron: '0 8 * * 1',
  }
  const { data } = await ben.client.from('heraldo_reports').insert(report).select('id').single()
  // As if it had been planned last week.
  await sql(`update public.due_work set occasion = 'last week' where kind = 'heraldo-report'`)
  await run('heraldo-report')
  const renewed = await vic.client
    .from('heraldo_reports')
    .select('generated_data')
    .eq('id', data!.id)
    .single()
  // These totals come from the two rows of the time zone test: 100 and 50 sent, 98 and 50
  // delivered, 40 and 5 opened. 45 of 148 is 30.4 percent.
  expect(renewed.data!.generated_data).toMatchObject({
    totals: { sent: 150, delivered: 148, open_rate: 30.4 },
  })
  // The renewal that ran has planned exactly one successor.
  expect(
    await sql(`select 1 from public.due_work where kind = 'heraldo-report' and status = 'waiting'`),
  ).toHaveLength(1)
  expect(
    (await ben.client.from('heraldo_reports').update({ generated_data: {} }).eq('id', data!.id))
      .error?.code,
  ).toBe('42501')
})

it('credits a purchase to the mails that led to it, each currency apart', async () => {
  const [reader] = await sql<{ id: string }>(
    `select id from public.heraldo_subscribers where email = 'r5@x.example'`,
  )
  const campaigns = await sql<{ id: string }>(
    'select id from public.heraldo_campaigns order by created_at limit 3',
  )
  const [early, late, old] = campaigns.map(({ id }) => id)
  const click = (campaign: string | undefined, days: number) =>
    sql(
      `insert into public.heraldo_link_clicks (workspace_id, campaign_id, subscriber_id, url, clicked_at)
      values ($1, $2, $3, 'https://x.example', now() - $4 * interval '1 day')`,
      [workspaceId, campaign, reader!.id, days],
    )
  // The oldest click lies too far back to earn a share: none of the three models below gives its
  // campaign anything but the purchase that names it.
  await click(old, 40)
  await click(early, 9)
  await click(late, 2)
  const buy = async (event: object) => {
    const p_event = { key: 'purchase', email: 'r5@x.example', ...event } as never
    const { error } = await backend.service.rpc('heraldo_report_event', {
      p_workspace_id: workspaceId,
      p_event,
    })
    expect(error).toBeNull()
  }
  await buy({ amount: 99, currency: 'USD', external_id: 'order 1' })
  // The same order reported again, with the same external id, must not count twice.
  await buy({ amount: 99, currency: 'USD', external_id: 'order 1' })
  await buy({ amount: 5000, currency: 'JPY' })
  await buy({ amount: 10, currency: 'USD', campaign_id: old })
  await buy({ amount: 7, currency: 'GBP', campaign_id: early })
  const earned = async (p_model: string) => {
    const { data } = await vic.client.rpc('heraldo_returns', {
      p_workspace_id: workspaceId,
      p_model,
    })
    // However many campaigns share it, a purchase counts once.
    expect(data!.reduce((sum, { closed }) => sum + closed, 0)).toBe(4)
    return [early, late, old].map((id) =>
      data!
        .filter(({ campaign_id, revenue }) => campaign_id === id && revenue > 0)
        .map(({ currency, revenue }) => `${revenue} ${currency}`)
        .sort(),
    )
  }
  // Purchases that name a campaign stay with it under every model: 10 USD with old, 7 GBP with
  // early. The model only divides the 99 USD and the 5000 JPY, here to the later click, then to
  // the earlier one, then by halves.
  expect(await earned('last_touch')).toEqual([['7 GBP'], ['5000 JPY', '99 USD'], ['10 USD']])
  expect(await earned('first_touch')).toEqual([['5000 JPY', '7 GBP', '99 USD'], [], ['10 USD']])
  expect(await earned('linear')).toEqual([
    ['2500 JPY', '49.5 USD', '7 GBP'],
    ['2500 JPY', '49.5 USD'],
    ['10 USD'],
  ])
  const { data: touches } = await vic.client.rpc('heraldo_touchpoints', {
    p_workspace_id: workspaceId,
    p_kinds: ['bought'],
  })
  expect(touches!.map(({ email, about }) => `${email} ${about}`).sort()).toEqual([
    'r5@x.example 10 USD',
    'r5@x.example 5000 JPY',
    'r5@x.example 7 GBP',
    'r5@x.example 99 USD',
  ])

  // Taken back once another campaign was clicked, a part of it first. What nobody bought is no campaign's.
  await sql(`update public.heraldo_link_clicks set clicked_at = now() where campaign_id = $1`, [
    old,
  ])
  await buy({ key: 'refund', amount: -9, currency: 'USD' })
  await buy({ key: 'refund', amount: -99, currency: 'USD' })
  await buy({ key: 'refund', amount: -5000, currency: 'JPY' })
  await buy({ key: 'refund', amount: -7, currency: 'GBP', campaign_id: early })
  const { data: left } = await vic.client.rpc('heraldo_revenue', { p_workspace_id: workspaceId })
  const { data: shared } = await vic.client.rpc('heraldo_returns', {
    p_workspace_id: workspaceId,
    p_model: 'linear',
  })
  for (const [rows, sum] of [
    [left!, 'amount'],
    [shared!, 'revenue'],
  ] as const) {
    const kept = rows.map((row) => [row.campaign_id, Number(row[sum as never])])
    // 109 USD were bought and 108 given back, so 1 is left. It stays with old because 9 come off
    // its 10, while the 99 and the other currencies cancel out where they were credited, although
    // old now has the latest click.
    expect(kept.filter(([, amount]) => amount !== 0)).toEqual([[old, 1]])
  }
})

it('tells what the last week brought once, on whichever day this machine is on again', async () => {
  await sql('delete from public.heraldo_counts')
  // Ten mails for each of the last sixteen days, today included, so that a full week is covered.
  // Seven of those days make the 70 in the title.
  await sql(
    `insert into public.heraldo_counts (campaign_id, workspace_id, at, sent)
    select c.id, workspace_id, now() - n * interval '1 day', 10
    from (select * from public.heraldo_campaigns where workspace_id = $1 limit 1) c, generate_series(0, 15) n`,
    [workspaceId],
  )
  // Makes the last day on record nine days ago, as if the machine had been off since. The insert
  // tolerates a row that is already there.
  await sql(`delete from public.heraldo_subscriber_daily_stats where date > current_date - 9`)
  await sql(
    `insert into public.heraldo_subscriber_daily_stats (workspace_id, date, total_subscribers, new_subscribers, unsubscribes) values ($1, current_date - 9, 1, 0, 0) on conflict do nothing`,
    [workspaceId],
  )
  await sql('delete from public.heraldo_notifications')
  await sql('select public.heraldo_daily($1)', [workspaceId])
  // The second call on the same day must not tell ben again.
  await sql('select public.heraldo_daily($1)', [workspaceId])
  expect(
    await sql(
      `select title from public.heraldo_notifications where kind = 'weekly_digest' and user_id = $1`,
      [ben.id],
    ),
  ).toEqual([{ title: 'Last week: 70 mails sent' }])
})
