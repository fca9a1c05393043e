/*
 * Tests the newsletter figures against a real test backend and a mail server, with one workspace
 * of 20,000 readers. The tests share that workspace, its readers and the letters received so far,
 * so their order matters: later ones rely on readers whom earlier ones left alone. Most steps go
 * through Ann's client, as in the app; raw SQL and the service client stand in for the passing of
 * time and for reports from outside. Expected numbers are written out instead of being computed by
 * the code under test.
 */
import { afterAll, beforeAll, expect, it } from 'vitest'
import type { AudienceFigures } from '#lib/marketing/audienceTally.ts'
import { settledUntil, sumCounts } from '#lib/marketing/rates.ts'
import { openTestBackend, type TestBackend, type TestUser } from '../../../tests/ground/backend.ts'
import { openMailServer } from '../../../tests/ground/mailServer.ts'
import { listHealth } from './audiences/listFigures.ts'
import { emailHealth } from './dashboard/emailHealth.ts'
import { engagementInsights, rfmInsights } from './figures/readers/readerRules.ts'

/** A shop with 20,000 readers. What its figures must say was worked out by hand. */
let backend: TestBackend
let server: Awaited<ReturnType<typeof openMailServer>>
let ann: TestUser
let workspace_id: string

beforeAll(async () => {
  // The mail server comes first because the backend is opened with its settings.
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

/**
 * Runs as the owner of the database and not as Ann, for what no page offers: filling tables in
 * bulk, moving due times and setting dates back.
 */
const sql = async <Row>(text: string, params?: unknown[]) =>
  (await backend.context.engine.asOwner((db) => db.query<Row>(text, params))).rows

/** Does what is due, and whatever an automation would do within minutes. */
async function run() {
  // Work that is done can leave new work behind, such as a letter to be sent after an automation
  // has run. Each round makes the waiting work due at once, and four rounds take such a chain to
  // its end without real waiting.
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
  // `values` comes last, so it could override the workspace. Whatever the database refuses fails
  // the test here.
  const row = { workspace_id, ...values } as never
  const { data } = await ann.client.from(table).insert(row).select('id').single().throwOnError()
  return (data as { id: string }).id
}
/**
 * Gives back the request without awaiting or checking it. A caller either adds `throwOnError`, or
 * reads the error when a refusal is what it expects.
 */
const change = (table: Rows | 'heraldo_custom_fields', id: string, values: object) =>
  ann.client
    .from(table)
    .update(values as never)
    .eq('id', id)

const content = { blocks: [{ type: 'text', content: { text: 'Hello from {{city}}' } }] }
/**
 * A segment with a single condition. “contains” also finds parts: “r1999” matches r1999 and
 * r19990, and “bern” finds “Bern”.
 */
const asks = (field: string, value: string) => ({
  logic: 'and',
  conditions: [{ field, operator: 'contains', value }],
})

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
  const { sent, delivered, opened, clicked } = counted![0]!
  return { sent, delivered, opened, clicked, costs, ...campaign }
}

it('mails nobody and moves no past figure when a segment, a field and a price change', async () => {
  // At this time the segment holds the eight readers tagged “tea”, r1 to r8.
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
  // The eight are in the segment before the automation becomes active. They haven't entered it
  // since, so they must not be welcomed; the count of eight letters below proves it.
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
  // Kept whole, to be compared again once segment, field and price have changed.
  const before = await figures()
  expect(before).toEqual(ledger)
  expect(mailed()).toHaveLength(8)

  // One who came to like tea a moment before is still welcomed; the 5,000 of the new condition aren't.
  await sql(
    `update public.heraldo_subscribers set tags = '{tea}' where email = 'r9@x.example' and workspace_id = $1`,
    [workspace_id],
  )
  // r9 got the tag just before this and lives in Basel, so the old condition includes them and the
  // new one doesn't. The new one takes in every fourth of 20,000, which makes 5,000 readers who
  // didn't move and must get nothing.
  await change('heraldo_segments', teaLovers, {
    conditions: asks('custom_fields.city', 'bern'),
  }).throwOnError()
  const { data: field } = await ann.client.from('heraldo_custom_fields').select('id').single()
  // Emails and segments refer to a field by its name, so renaming is refused while changing the
  // label goes through.
  const renamed = await change('heraldo_custom_fields', field!.id, { name: 'town' })
  expect(renamed.error?.message).toContain('keeps its name')
  await change('heraldo_custom_fields', field!.id, { label: 'Town' }).throwOnError()
  // The refusal has to name what still uses the field. All 20,000 readers have a city, so all are
  // counted.
  const gone = await ann.client.from('heraldo_custom_fields').delete().eq('id', field!.id)
  expect(gone.error?.message).toContain('the email “Welcome”, the segment “Tea”, 20000 readers')
  await ann.client
    .from('heraldo_settings')
    .update({ cost_per_mail: 5, currency: 'USD' })
    .eq('workspace_id', workspace_id)
    .throwOnError()
  await run()
  // The first eight letters are the newsletter; the ninth is r9's welcome, and there is no tenth.
  expect(mailed().slice(8)).toEqual(['r9@x.example'])
  expect(server.lettersTo('r9@x.example')[0]).toContain('Hello from Basel')
  // The newsletter still costs 0.08 EUR, though a mail now costs 5 USD: the price at the time of
  // sending stays with it.
  expect(await figures()).toEqual(before)
  // Whoever moves there now is meant.
  await sql(
    `update public.heraldo_subscribers set custom_fields = '{"city": "Bern"}' where email = 'r10@x.example'`,
  )
  // r10 lived in Basel and now enters the segment by moving, which is a true entry under the new
  // condition.
  await run()
  expect(mailed().slice(9)).toEqual(['r10@x.example'])
})

it('keeps the day and the readers of a newsletter that was cancelled, then sent to the rest', async () => {
  const bern = await add('heraldo_segments', { name: 'Few', conditions: asks('email', 'r1999') })
  const id = await add('heraldo_campaigns', {
    ...{ name: 'Twice', subject: 'Twice', content, segment_id: bern },
  })
  const start = () => ann.client.rpc('heraldo_start_campaign', { p_campaign_id: id }).throwOnError()
  // Writes each sending as a short text, oldest first, so that a cancelled one and its successor
  // can be compared in one line.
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
  // The steps of a sending are called by hand here, because `run` would carry it to the end and
  // leave no moment to cancel.
  await backend.service.rpc('heraldo_prepare_job', { p_job_id: job.id })
  // Repeated until no data comes back, which means that the recipients are complete.
  while ((await backend.service.rpc('heraldo_prepare_job', { p_job_id: job.id })).data);
  await backend.service.rpc('heraldo_begin_job', {
    p_job_id: job.id,
    p_mailing: { subject: 'Twice', html: '<p>Hello</p>' },
  })
  // Selects no columns, which Postgres allows: only the number of rows is of interest.
  const written = `select from public.mail_letters where mailing_id = $1`
  while ((await sql(written, [job.id])).length < 4) {
    // Asks for one letter at a time, so the loop can stop at four of the eleven.
    await sql(`select app.heraldo_more($1, 1)`, [job.id])
  }
  // Marks the four as being on their way before they are reported as sent, without a mail server
  // taking part.
  const letters = await sql<{ id: string }>(
    `update public.mail_letters set status = 'sending' where mailing_id = $1 returning id`,
    [job.id],
  )
  const p_events = letters.map((letter) => ({ id: letter.id, event: 'sent' }))
  await backend.service.rpc('note_letters', { p_events }).throwOnError()
  const cancel = { p_campaign_id: id, p_action: 'cancel' }
  await ann.client.rpc('heraldo_change_campaign', cancel).throwOnError()
  // The total drops from eleven to four as well: a cancelled sending counts only those it reached.
  expect(await jobs()).toEqual(['cancelled 4 of 4'])
  // Gives the first sending a day of its own. If the second one wrote a new day, the check at the
  // end would see it.
  await sql(`update public.heraldo_campaigns set sent_at = '2026-09-03' where id = $1`, [id])

  const remove = () => ann.client.from('heraldo_segments').delete().eq('id', bern)
  // The cancelled newsletter has readers left, and they are found through the segment, so it can't
  // be deleted yet.
  expect((await remove()).error?.message).toContain('“Twice” can still go out')
  await start()
  await run()
  // Eleven readers less the four who have their letter leaves seven; nobody gets it twice.
  expect(await jobs()).toEqual(['cancelled 4 of 4', 'completed 7 of 7'])
  expect((await remove()).error).toBeNull()
  const { data: sent } = await ann.client
    .from('heraldo_campaigns')
    .select('status, sent_at, segment_id, former_target')
    .eq('id', id)
    .single()
  // With everything sent the segment may go. The campaign loses the link but keeps the segment's
  // name as text.
  expect(sent).toMatchObject({ status: 'sent', segment_id: null, former_target: 'Few' })
  expect(sent!.sent_at).toContain('2026-09-03')
  // A copy for the same readers goes to nobody, and not to all 20,000.
  const copy = await add('heraldo_campaigns', {
    ...{ name: 'Copy', subject: 'Copy', content, former_target: 'Few' },
  })
  const { error } = await ann.client.rpc('heraldo_start_campaign', { p_campaign_id: copy })
  expect(error?.message).toContain('no longer exists')
})

/** A newsletter that went out some days ago, to readers by their numbers. Gives each reader's letter. */
async function sentBefore(name: string, days: number, from: number, to: number) {
  const rows = await sql<{ id: string; n: number }>(
    `with mailing as (
      insert into public.mailings (workspace_id, app, subject, html) values ($1, 'heraldo', $2, '') returning id
    ), campaign as (
      insert into public.heraldo_campaigns (workspace_id, name, subject) values ($1, $2, $2) returning id
    ), letter as (
      insert into public.mail_letters (mailing_id, email, status)
      select id, 'r' || n || '@x.example', 'sending' from mailing, generate_series($3::int, $4::int) n returning id, email
    )
    insert into public.heraldo_sends (id, workspace_id, campaign_id, subscriber_id, email)
    select letter.id, $1, campaign.id, reader.id, reader.email from campaign, letter
    join public.heraldo_subscribers reader on reader.workspace_id = $1 and reader.email = letter.email
    returning id, substr(split_part(email, '@', 1), 2)::int as n`,
    [workspace_id, name, from, to],
  )
  const letters = new Map(rows.map(({ id, n }) => [n, id]))
  const at = new Date(Date.now() - days * 86_400_000).toISOString()
  // Reports one event for many readers, dated to the day of the letter. The kind of bounce goes
  // along with every event, though it means something for “bounced” alone. A number outside the
  // range of the letter has no id to report.
  const tell = async (event: string, readers: Iterable<number>) => {
    const p_events = [...readers].map((n) => ({
      ...{ id: letters.get(n)!, event, at, url: 'https://shop.example', bounce: 'soft' },
    }))
    await backend.service.rpc('note_letters', { p_events }).throwOnError()
  }
  // The letters count as sent before a test adds opens, clicks or bounces.
  await tell('sent', letters.keys())
  return { letters, tell }
}

/**
 * Includes both ends: 101 to 105 gives five numbers.
 */
const numbers = (from: number, to: number) =>
  Array.from({ length: to - from + 1 }, (_, n) => from + n)

/** The best readers, and all that the pages say should be done. */
async function judgement() {
  // A random key keeps this request from being taken for an earlier one, so the figures are worked
  // out anew at each call.
  await sql(
    `select public.schedule_work('heraldo-look', jsonb_build_object('workspace_id', $1::text), now(), gen_random_uuid()::text)`,
    [workspace_id],
  )
  const isLooking = `select from public.due_work where kind = 'heraldo-look' and status = 'waiting'`
  // One call may not finish the work, so it goes on until none of this kind is waiting.
  while ((await sql(isLooking)).length) await backend.service.functions.invoke('run-due-work')
  const asked = { p_workspace_id: workspace_id }
  const { data: ranked } = await ann.client.rpc('heraldo_rank_readers', { ...asked, p_most: 5 })
  const { data } = await ann.client.from('heraldo_audience_figures').select('figures').single()
  const { grades, segments } = data!.figures as unknown as AudienceFigures
  const { data: shape } = await ann.client.rpc('heraldo_list_shape', asked)
  // Ends the counted period at `settledUntil()`, so the advice on mail rests on that period and
  // not on everything up to now.
  const settled = { ...asked, p_to: settledUntil() }
  const { data: counts } = await ann.client.rpc('heraldo_figures', settled)
  const { data: readers } = await ann.client.rpc('heraldo_reader_counts', asked).single()
  const { average, readers: judged, grades: spread } = grades
  // Addresses are sorted because the five best are equals, and their order among each other means
  // nothing. An entry of the advice without a title is represented by its text.
  return {
    best: ranked!.map(({ reader }) => (reader as { email: string }).email).sort(),
    judged,
    spread,
    advice: [
      ...engagementInsights({ average: average ?? 0, readers: judged, grades: spread }),
      ...rfmInsights(segments),
    ].map(({ title, text }) => title ?? text),
    health: listHealth(shape as never)?.score,
    mail: emailHealth({ counts: sumCounts(counts!), ...readers! })?.recommendations,
  }
}

it('lets neither scanners nor a fresh import change the best readers and the advice', async () => {
  // Of a hundred readers, five read and press everything, and 45 read every other mail.
  for (const [place, days] of [90, 70, 50, 20, 10, 3].entries()) {
    const { tell } = await sentBefore(`Letter ${place}`, days, 101, 200)
    await tell('opened', numbers(101, place % 2 ? 150 : 105))
    await tell('clicked', numbers(101, 105))
  }
  const before = await judgement()
  // Checks the parts that were worked out by hand. Advice, health and mail are only compared with
  // themselves at the end.
  expect(before).toMatchObject({
    best: numbers(101, 105).map((n) => `r${n}@x.example`),
    // Those of the other letters got their first one today.
    judged: 100,
    // 30 for opens, 30 for clicks, 25 for reading this week, 15 for reading all. The 45 have 15, 0, 25 and 8.
    spread: { A: 5, C: 45, F: 50 },
  })

  // This morning 5,000 come in with a file and get their first mail. Most haven't seen it yet; a few read it at once.
  const { tell } = await sentBefore('Hello', 0, 10_001, 15_000)
  // Fifty of the newcomers open and press the only letter they got, a perfect record by share. If
  // one letter of today counted, they would crowd the five out of the best.
  await tell('opened', numbers(10_001, 10_100))
  await tell('clicked', numbers(10_001, 10_050))
  // A scanner loads all links of a letter to somebody who never reads.
  const links = numbers(1, 6).map((n) => ({
    type: 'button',
    content: { text: `Tea ${n}`, url: `https://shop.example/${n}` },
  }))
  const scanned = await add('heraldo_campaigns', {
    ...{ name: 'Scanned', subject: 'Scanned', content: { blocks: links } },
    segment_id: await add('heraldo_segments', { name: 'One', conditions: asks('email', 'r199@') }),
  })
  await ann.client.rpc('heraldo_start_campaign', { p_campaign_id: scanned }).throwOnError()
  await run()
  // Undoes the mail's quoted-printable encoding: a line ending in “=” goes on in the next one, and
  // “=3D” stands for “=”. Without this, long links would be cut in two.
  const letter = server.lettersTo('r199@x.example')[0]!.replace(/=\r\n/g, '').replaceAll('=3D', '=')
  const found = [...letter.matchAll(/href="([^"]+click=[^"]+)"/g)]
  expect(found).toHaveLength(6)
  for (const [, link] of found) {
    // In HTML an “&” in a link is written “&amp;”, so it is turned back before the link is
    // requested.
    const { status } = await backend.app.fetch(new Request(link!.replaceAll('&amp;', '&')))
    // A 302 shows that the link was accepted and leads on, so the six presses really took place.
    expect(status).toBe(302)
  }
  // Leaves time for presses that are noted with a delay. Judging at once could pass merely because
  // they hadn't been counted yet.
  await new Promise((done) => setTimeout(done, 2500))
  // Compares everything, advice and scores included, and not just the three parts checked above.
  expect(await judgement()).toEqual(before)
})

it('takes a full mailbox for a bad address until mail arrives there, and among subscribers alone', async () => {
  const invalid = async () => {
    const asked = { p_workspace_id: workspace_id }
    return (await ann.client.rpc('heraldo_reader_counts', asked).single()).data!.invalid
  }
  // r300 had no part in the letters above, so the two days of this test are their whole history.
  const full = await sentBefore('To a full mailbox', 2, 300, 300)
  await full.tell('bounced', [300])
  expect(await invalid()).toBe(1)
  // `sentBefore` reports the letter as sent, and that later success alone takes the bounce back.
  const next = await sentBefore('To one with room', 1, 300, 300)
  expect(await invalid()).toBe(0)
  // Bounces again, so the address would count as bad once more. The 0 at the end is therefore due
  // to unsubscribing.
  await next.tell('bounced', [300])
  const gone = { unsubscribed_at: new Date().toISOString() }
  await ann.client.from('heraldo_subscribers').update(gone).eq('email', 'r300@x.example')
  expect(await invalid()).toBe(0)
})

/** What a shop reports of one buyer: the day in March, and the amount. */
const books: [
  what: string,
  events: [day: number, amount: number][],
  earned: number,
  sold: number,
][] = [
  [
    'one refund for two orders at once',
    [
      [1, 80],
      [2, 53],
      [5, -133],
    ],
    0,
    0,
  ],
  [
    'a refund with its postage, larger than the purchase',
    [
      [1, 49.99],
      [3, -54.99],
    ],
    0,
    0,
  ],
  [
    'a part of one, and all of another',
    [
      [1, 120],
      [2, 30],
      [4, -30],
      [6, -20.5],
    ],
    99.5,
    1,
  ],
  [
    'an old refund, and a purchase long after it',
    [
      [1, -40],
      [9, 75],
    ],
    75,
    1,
  ],
]

it.each(books)(
  'takes off %s, in whichever order it is reported',
  async (what, events, earned, sold) => {
    // One campaign serves all three orders, so its sums grow from round to round.
    const campaign_id = await add('heraldo_campaigns', { name: what })
    // As listed, backwards, and with the first event reported last. Each should lead to the same
    // sums: a refund may be reported before its purchase, and the dates decide, not the order of
    // arrival.
    const orders = [events, events.toReversed(), [...events.slice(1), events[0]!]]
    for (const [place, order] of orders.entries()) {
      // A buyer of their own for each round, so a refund can't be set against a purchase of
      // another round.
      const email = `${campaign_id}-${place}@x.example`
      for (const [day, amount] of order) {
        // Days have one digit, since a 0 is written before them. A refund names no campaign, so
        // the purchase it belongs to must be found through the buyer and the dates.
        const p_event = {
          ...{ email, amount, currency: 'EUR', occurred_at: `2026-03-0${day}T12:00:00Z` },
          ...(amount > 0 ? { key: 'purchase', campaign_id } : { key: 'refund' }),
        }
        const asked = { p_workspace_id: workspace_id, p_event }
        await backend.service.rpc('heraldo_report_event', asked).throwOnError()
      }
      const { data } = await ann.client.rpc('heraldo_revenue', { p_workspace_id: workspace_id })
      const { amount, purchases } = data!.find((row) => row.campaign_id === campaign_id)!
      // For the third case the rounds give 99.5, 199 and 298.5. There, 30 cancels the purchase of
      // 30 and 20.5 comes off the 120, which leaves one sale. A refund of 54.99 for 49.99 stops at
      // 0 and doesn't turn negative.
      expect([amount, purchases]).toEqual([earned * (place + 1), sold * (place + 1)])
      const { data: returns } = await ann.client.rpc('heraldo_returns', {
        p_workspace_id: workspace_id,
      })
      const { revenue, closed } = returns!.find((row) => row.campaign_id === campaign_id)!
      // Two functions report the same money, and they have to agree.
      expect([revenue, closed]).toEqual([amount, purchases])
    }
  },
)

it('leaves the next order of the same day alone when a part of the last one is refunded', async () => {
  const [first, next] = [
    await add('heraldo_campaigns', { name: 'First order' }),
    await add('heraldo_campaigns', { name: 'Next order' }),
  ]
  // All three events share a day and a key, so only the hour and the sign tell them apart. The 30
  // given back at noon belong to the order before it: 100 becomes 70, and the 200 of the evening
  // stay whole.
  for (const [hour, amount, campaign_id] of [
    ['01', 100, first],
    ['12', -30, undefined],
    ['20', 200, next],
  ] as const) {
    const p_event = {
      ...{ key: 'order', email: 'again@x.example', amount, currency: 'EUR', campaign_id },
      occurred_at: `2026-03-05T${hour}:00:00Z`,
    }
    const asked = { p_workspace_id: workspace_id, p_event }
    await backend.service.rpc('heraldo_report_event', asked).throwOnError()
  }
  const { data } = await ann.client.rpc('heraldo_revenue', { p_workspace_id: workspace_id })
  const earnedBy = (id: string) => data!.find(({ campaign_id }) => campaign_id === id)!.amount
  expect([earnedBy(first), earnedBy(next)]).toEqual([70, 200])
})

// The third entry is what should be stored, or undefined where the value must be refused. Capitals
// are lowered, and a leading “@” makes a domain of the entry, even when it was given as an email.
it.each([
  ['domain', '@Blocked.example', 'domain blocked.example'],
  ['email', '@blocked.example', 'domain blocked.example'],
  ['email', 'Kim@blocked.example', 'email kim@blocked.example'],
  ['email', 'blocked.example', undefined],
  ['domain', 'https://blocked.example/', undefined],
  ['domain', '*.blocked.example', undefined],
  ['domain', 'kim@blocked.example', undefined],
])('blocks the %s “%s” as %s', async (entry_type, value, expected) => {
  // Starts from an empty list, since the first two cases store the same entry and would otherwise
  // meet.
  await ann.client.from('heraldo_suppressions').delete().eq('workspace_id', workspace_id)
  const { data, error } = await ann.client
    .from('heraldo_suppressions')
    .insert({ workspace_id, entry_type, value })
    .select('entry_type, value')
  // A refused insert returns no data, so the whole expression becomes undefined, just as the case
  // expects.
  expect(data?.map((row) => `${row.entry_type} ${row.value}`)[0]).toBe(expected)
  // PostgREST turns a code of “PT” and three digits into the HTTP status, here 422.
  expect(error?.code).toBe(expected ? undefined : 'PT422')
})
