/*
 * Compares what users see through their clients (newsletter figures, domain reputation, compliance
 * log, exports, audience figures) with direct SQL or fixed numbers. One backend and one workspace
 * with 40 readers and two mailings, hence 80 letters, serve all tests. The tests must run in their
 * written order: the second needs the departures reported in the first, and the last needs the
 * 2500 readers that the test before it adds.
 */
import { afterAll, beforeAll, expect, it } from 'vitest'
import { sum } from '#lib/number.ts'
import {
  openTestBackend,
  type TestBackend,
  type TestUser,
} from '../../../../tests/ground/backend.ts'
import type { FunctionHost } from '../host.ts'
import { lookAtReaders } from './lookAtReaders.ts'
import { writeExport } from './writeExport.ts'

let backend: TestBackend
let ann: TestUser
let ben: TestUser
let vic: TestUser
let workspace_id: string
/**
 * One entry for each reader and mailing. A send has the same id as its mail letter, so these ids
 * can be reported through note_letters and found again in heraldo_sends.
 */
let letters: { id: string; email: string }[]

beforeAll(async () => {
  // Nobody answers there, which says nothing about a domain.
  backend = await openTestBackend({ DNS_SERVER: '127.0.0.1:9' })
  ann = await backend.user('ann')
  ben = await backend.user('ben')
  vic = await backend.user('vic')
  workspace_id = await backend.workspace(ann, [
    [ben, 'editor'],
    [vic, 'viewer'],
  ])
  // Two newsletters on their way, from one domain.
  letters = await sql(
    `with reader as (
      insert into public.heraldo_subscribers (workspace_id, email) select $1, 'r' || n || '@x.example' from generate_series(1, 40) n returning id, email
    ), mailing as (
      insert into public.mailings (workspace_id, app, subject, html, from_email) select $1, 'heraldo', 'News ' || n, '', 'news@young.example' from generate_series(1, 2) n returning id, subject
    ), campaign as (
      insert into public.heraldo_campaigns (workspace_id, name, subject) select $1, subject, subject from mailing returning id, name
    ), letter as (
      insert into public.mail_letters (mailing_id, email, status) select mailing.id, email, 'sending' from mailing, reader returning id, mailing_id, email
    )
    insert into public.heraldo_sends (id, workspace_id, campaign_id, subscriber_id, email)
    select letter.id, $1, campaign.id, reader.id, email from letter join reader using (email) join mailing on mailing.id = mailing_id
    join campaign on name = subject returning id, email`,
    [workspace_id],
  )
})
afterAll(() => backend.close())

/**
 * Queries the engine directly instead of through a user's client, for seeding and recounting.
 * beforeAll may use it although it is declared further up, because that callback runs only after
 * the whole module has been evaluated.
 */
const sql = async <Row>(text: string, params?: unknown[]) =>
  (await backend.context.engine.asOwner((db) => db.query<Row>(text, params))).rows
/**
 * Fields beyond id and event, such as at, bounce or country, still travel along at run time. A
 * refused report fails the test at once.
 */
const tell = async (p_events: { id: string; event: string }[]) =>
  expect((await backend.service.rpc('note_letters', { p_events })).error).toBeNull()

it('counts what a plain recount of the mails gives, by any clock', async () => {
  // Kolkata is 5:30 ahead of UTC, so its days begin at 18:30 UTC. Figures grouped by UTC days, or
  // by whole-hour offsets, would differ from the recount below.
  await ann.client.from('workspaces').update({ timezone: 'Asia/Kolkata' }).eq('id', workspace_id)
  let seed = 7
  // A repeatable generator, so a failing run can be run again with the same events. The first call
  // makes 7 * 16807 = 117649, and 117649 % 7 = 0 picks the first of seven items. The products stay
  // far below 2^53 and so are exact. Adding or reordering calls changes all picks after them.
  const pick = <Item>(items: readonly Item[]) => {
    seed = (seed * 16_807) % 2_147_483_647
    return items[seed % items.length]!
  }
  // Around the night in which New York sets its clocks back.
  const begin = Date.parse('2024-10-28T00:00:00Z')
  // 10,000 minutes reach from 28 October 00:00 to 3 November 22:39 UTC, past 06:00 UTC on 3
  // November, when New York's clocks go back.
  const minutes = Array.from({ length: 10_000 }, (_, minute) => minute)
  // The double entry makes opening twice as likely as each other event.
  const echoes = ['opened', 'opened', 'clicked', 'bounced', 'left', 'complained', 'sent'] as const
  // Eight rounds of 80 events. Round 1 reports each letter as sent, so none is missing from a
  // recount that skips rows without sent_at, while round 0 may already have opened some.
  for (let round = 0; round < 8; round += 1) {
    await tell(
      letters.map(({ id }) => ({
        id,
        // Some open a mail before the server has said that it went out.
        event: pick(round === 1 ? ['sent'] : echoes),
        at: new Date(begin + pick(minutes) * 60_000).toISOString(),
        bounce: pick(['hard', 'soft']),
        device: pick(['mobile', 'desktop', 'Unknown']),
        country: pick(['IN', 'US', '']),
      })),
    )
  }

  // The order matters: both sides print sent, these six, then opens and clicks. The zeros in the
  // recount's two union branches are counted to fit, so another fate needs another zero in each.
  const fates = ['delivered', 'opened', 'clicked', 'bounced', 'unsubscribed', 'complained'] as const
  // Asks as vic, who has only the viewer role. An omitted p_timezone drops out of the JSON
  // request, which leaves the choice of clock to the database.
  const counted = async (p_by: string, p_timezone?: string) => {
    const asked = { p_workspace_id: workspace_id, p_by, p_timezone }
    const { data } = await vic.client.rpc('heraldo_figures', asked)
    // Each row becomes one line that starts with whichever key the grouping filled. Sorting both
    // sides in the same way takes the order of the rows out of the comparison.
    return data!
      .map((row) =>
        [
          row.campaign_id ?? row.day ?? `${row.weekday} ${row.hour}`,
          ...[row.sent, ...fates.map((fate) => row[fate]), row.opens, row.clicks],
        ].join(' '),
      )
      .sort()
  }
  // The at_ in the key is replaced by the time column of each branch, so sends, opens and clicks
  // each fall into the bucket of their own moment. A mail sent at 18:00 UTC and opened at 19:00
  // adds to sent and opened on one Kolkata day, and to opens on the next.
  const recounted = async (key: string) =>
    (
      await sql<{ line: string }>(
        `select concat_ws(' ', key, ${['sent', ...fates, 'opens', 'clicks'].map((name) => `sum(${name})`).join(', ')}) as line from (
          select ${key.replaceAll('at_', 'sent_at')} as key, 1 as sent, ${fates.map((fate) => `(${fate}_at is not null)::int as ${fate}`).join(', ')}, 0 as opens, 0 as clicks
          from public.heraldo_sends where sent_at is not null
          union all select ${key.replaceAll('at_', 'opened_at')}, 0, 0, 0, 0, 0, 0, 0, 1, 0 from public.heraldo_sends where opened_at is not null
          union all select ${key.replaceAll('at_', 'clicked_at')}, 0, 0, 0, 0, 0, 0, 0, 0, 1 from public.heraldo_sends where clicked_at is not null
        ) each_mail group by key`,
      )
    )
      .map(({ line }) => line)
      .sort()
  // Gives text such as "0 13" for Sunday at one in the afternoon, the same form as weekday and
  // hour in counted.
  const hourIn = (zone: string) =>
    `extract(dow from at_ at time zone '${zone}') || ' ' || extract(hour from at_ at time zone '${zone}')`
  expect(await counted('campaign')).toEqual(await recounted('campaign_id::text'))
  const days = await counted('day')
  // Two empty lists would be equal too, so this makes sure that there are days to compare.
  expect(days.length).toBeGreaterThan(5)
  expect(days).toEqual(await recounted(`(at_ at time zone 'Asia/Kolkata')::date::text`))
  // In New York 05:30 and 06:30 UTC on 3 November 2024 are both 01:30, so both belong to the line
  // "0 1".
  for (const zone of ['Asia/Kolkata', 'America/New_York']) {
    expect(await counted('hour', zone)).toEqual(await recounted(hourIn(zone)))
  }
  const devices = await vic.client.rpc('heraldo_device_figures', { p_workspace_id: workspace_id })
  const opens = await sql<{ device: string; opens: number }>(
    `select device, count(*)::int as opens from public.heraldo_open_events group by 1 order by 1`,
  )
  // Both sides are sorted again by localeCompare, since a database collation may place "Unknown"
  // and "desktop" differently.
  expect(
    devices
      .data!.filter(({ kind }) => kind === 'device')
      .map(({ name, opens }) => ({ device: name, opens }))
      .sort((a, b) => a.device.localeCompare(b.device)),
  ).toEqual(opens.sort((a, b) => a.device.localeCompare(b.device)))
})

it('shows who came and left from the first day on', async () => {
  const { data } = await vic.client.rpc('heraldo_list_days', { p_workspace_id: workspace_id })
  // count(column) skips nulls, so this counts the readers who have left through the events of the
  // first test.
  const [now] = await sql<{ left: number }>(
    'select count(unsubscribed_at)::int as left from public.heraldo_subscribers',
  )
  expect(now!.left).toBeGreaterThan(0)
  expect(sum(data!.map((day) => day.new_subscribers))).toBe(40)
  expect(sum(data!.map((day) => day.unsubscribes))).toBe(now!.left)
  // The last day carries the running total: with 5 departures it would be 35.
  expect(data!.at(-1)?.total_subscribers).toBe(40 - now!.left)
})

it('begins each day of a warm-up at its own midnight, and judges a domain by its own mails', async () => {
  // Clears the counts from the first test, so that the single row of 50 mails added next is all
  // there is to judge by.
  await sql('delete from public.heraldo_counts')
  await sql(
    `insert into public.heraldo_counts (campaign_id, workspace_id, at, sent) select id, workspace_id, now(), 50 from public.heraldo_campaigns limit 1`,
  )
  const plan = { workspace_id, name: 'Slowly', sender_domain: 'young.example', status: 'active' }
  expect((await ann.client.from('heraldo_warmup_plans').insert(plan)).error).toBeNull()
  expect((await backend.service.functions.invoke('run-due-work')).error).toBeNull()
  const domains = ann.client.from('heraldo_domain_reputation')
  expect((await domains.select('warmup_status').single()).data?.warmup_status).toBe('warming')
  // Midnight is expected in UTC, which is 05:30 on the clock that the first test gave the
  // workspace. The exact list also demands that just one such job is waiting.
  const planned = await sql<{ at: string }>(
    `select to_char(due_at at time zone 'UTC', 'HH24:MI') as at from public.due_work where kind = 'heraldo-domains' and status = 'waiting'`,
  )
  expect(planned).toEqual([{ at: '00:00' }])

  await sql(
    `insert into public.mail_senders (workspace_id, address, proven_at) values ($1, 'young.example', '2020-01-01')
    on conflict (workspace_id, address) do update set proven_at = excluded.proven_at`,
    [workspace_id],
  )
  // The ->> operator yields text, hence the strings in the expectations; young.example comes first
  // and other.example second.
  const rated = async () =>
    (
      await sql<{ sent: string }>(
        `select app.heraldo_domain_counts($1, domain, '2020-01-01') ->> 'sent' as sent from unnest('{young.example,other.example}'::text[]) domain`,
        [workspace_id],
      )
    ).map(({ sent }) => sent)
  expect(await rated()).toEqual(['50', '0'])
  // An automation's mail, whose sender has moved to another domain since.
  await sql(
    `with proven as (
      insert into public.mail_senders (workspace_id, address, proven_at) values ($1, 'other.example', '2020-01-01')
    ), mailing as (
      insert into public.mailings (workspace_id, app, subject, html, from_email) values ($1, 'heraldo', 'Moved', '', 'news@other.example') returning id
    ), letter as (
      insert into public.mail_letters (mailing_id, email, status) select id, 'z@x.example', 'sent' from mailing returning id, email
    )
    insert into public.heraldo_sends (id, workspace_id, campaign_id, email, sent_at)
    select letter.id, $1, campaign_id, email, now() from letter, public.heraldo_counts`,
    [workspace_id],
  )
  // One more letter of the same campaign, sent from other.example, moves all 50 counted mails
  // there, not just one.
  expect(await rated()).toEqual(['0', '50'])

  // The 60 rows go in as one insert, which is refused with a message that names the limit of 50.
  const many = Array.from({ length: 60 }, (_, n) => ({ workspace_id, domain: `d${n}.example` }))
  const added = await ann.client.from('heraldo_domain_reputation').insert(many)
  expect(added.error?.message).toContain('50 domains')
})

it('writes down who is taken off the list and put back, however that is done', async () => {
  const log = () => ben.client.from('heraldo_compliance_log')
  const list = () => ben.client.from('heraldo_suppressions')
  // The suppressions go first, so that whatever their removal may write to the log is wiped by the
  // next statement.
  await sql('delete from public.heraldo_suppressions')
  await sql('delete from public.heraldo_compliance_log')
  await list().insert({ workspace_id, value: 'r1@x.example' })
  // Changing the address counts twice: r1 is back (opt_in) and r2 is taken off (opt_out). The
  // expiry in the past then brings r2 back as well.
  await list().update({ value: 'r2@x.example' }).eq('value', 'r1@x.example')
  await list().update({ expires_at: '2020-01-01' }).eq('value', 'r2@x.example')
  // Once more on the list, by their own choice.
  await tell([{ id: letters.find(({ email }) => email === 'r2@x.example')!.id, event: 'left' }])
  const reader = () => ben.client.from('heraldo_subscribers')
  await sql(
    `update public.heraldo_subscribers set unsubscribed_at = null where email = 'r3@x.example'`,
  )
  // r3 may have left during the first test. With the date cleared above, this update surely goes
  // from null to a date, which gives the opt_out.
  await reader().update({ unsubscribed_at: '2024-12-01' }).eq('email', 'r3@x.example')
  const { data } = await log().select('event_type, subscriber_email')
  // Sorting leaves the order of the entries open, but a doubled or additional entry still fails.
  expect(data!.map((row) => `${row.event_type} ${row.subscriber_email}`).sort()).toEqual([
    'opt_in r1@x.example',
    'opt_in r2@x.example',
    'opt_out r1@x.example',
    'opt_out r2@x.example',
    'opt_out r3@x.example',
    'unsubscribe_processed r2@x.example',
  ])
})

it('keeps an export as it was written, and its file no longer than that', async () => {
  const files = (user: TestUser) => user.client.storage.from('heraldo-exports')
  const row = { workspace_id, export_type: 'subscribers' }
  const { data } = await ann.client.from('heraldo_exports').insert(row).select('id').single()
  const work = () => backend.service.functions.invoke('run-due-work')
  await work()
  // Parts are numbered from 1 below the workspace and the export.
  const path = `${workspace_id}/${data!.id}/1`
  expect((await files(vic).download(path)).data).not.toBeNull()
  const other = new Blob(['email\nsomebody@else.example'])
  // Even an editor may neither replace a written part nor, as the next line shows, put another
  // beside it.
  expect((await files(ben).update(path, other)).error).not.toBeNull()
  expect((await files(ben).upload(`${workspace_id}/${data!.id}/2`, other)).error).not.toBeNull()

  await ben.client.from('heraldo_exports').delete().eq('id', data!.id)
  // The removal is planned as due work; pulling its time to now lets the next run take it without
  // waiting.
  await sql(`update public.due_work set due_at = now() where kind = 'heraldo-remove-export'`)
  await work()
  expect((await files(vic).download(path)).data).toBeNull()
  const many = await ben.client.from('heraldo_exports').insert(Array(20).fill(row))
  expect(many.error?.message).toContain('Ten files')
})

it('writes a long export in parts, and loses nobody between them', async () => {
  await sql(
    `insert into public.heraldo_subscribers (workspace_id, email) select $1, 'more' || n || '@x.example' from generate_series(1, 2500) n`,
    [workspace_id],
  )
  const host = ownHost()
  // Leaves only the export made below, which the later single() without a filter relies on.
  await sql('delete from public.heraldo_exports')
  const row = { workspace_id, export_type: 'subscribers' }
  const { data } = await ann.client.from('heraldo_exports').insert(row).select('id').single()
  let rest: object | undefined = { export_id: data!.id }
  let rounds = 0
  // As if the time were up after each part.
  for (; rest; rounds += 1) rest = await writeExport(host, JSON.parse(JSON.stringify(rest)), 0)
  expect(rounds).toBeGreaterThan(2)
  const { data: job } = await ann.client.from('heraldo_exports').select().single()
  const pieces = await Promise.all(
    Array.from({ length: job!.parts }, async (_, part) => {
      const path = `${workspace_id}/${data!.id}/${part + 1}`
      return (await backend.service.storage.from('heraldo-exports').download(path)).data!.text()
    }),
  )
  const lines = pieces.join('').split('\n')
  // 40 + 2500 readers and one header make 2541 lines. A reader lost between parts lowers the first
  // number, one written twice makes the second smaller than the first, and total_rows leaves the
  // header out.
  expect([lines.length, new Set(lines).size, job!.total_rows]).toEqual([2541, 2541, 2540])
})

it('looks at a long list in parts, and counts each reader once', async () => {
  const host = ownHost()
  let rest: object | undefined = { workspace_id }
  // The work is all in the loop's head: each call takes up the state that the last one returned,
  // until there is none.
  for (; rest; rest = await lookAtReaders(host, JSON.parse(JSON.stringify(rest)), 1000));
  const figures = ben.client.from('heraldo_audience_figures').select('figures')
  // A reader counted again at the start of a part would push this above 2540.
  expect((await figures.single()).data!.figures).toMatchObject({ mails: { readers: 2540 } })
})

/** What a function gets, for those that are called by hand. */
function ownHost(): FunctionHost {
  const { app, context } = backend
  // Any other name gives undefined, as an unset variable would.
  const keys: Record<string, string> = {
    SUPABASE_URL: context.url,
    SUPABASE_ANON_KEY: context.anonKey,
    SUPABASE_SERVICE_ROLE_KEY: context.serviceKey,
  }
  return {
    env: (name: string) => keys[name],
    // Hands requests straight to the backend's app within the process, so no network is involved.
    fetch: async (input, init) => app.fetch(new Request(input, init)),
    sendMail: async () => false,
    // Work put off for later is dropped, so nothing runs on after a call made by hand.
    finishLater: () => {},
  }
}
