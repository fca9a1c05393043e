/*
 * Drives the sending of letters from end to end, with a test backend, a mail server that keeps
 * what it gets and, for one test, a mailbox server. A small app named "test" hands out readers
 * through app.test_more and writes what it is told into app.test_news. Tests queue a mailing or a
 * single letter, call run() and compare the letters on the server with those events. Backend, mail
 * server and settings are shared by all tests, so whoever changes a setting has to put it back.
 */
import { afterAll, beforeAll, beforeEach, expect, it } from 'vitest'
import { openTestBackend, type TestBackend } from '../../../../tests/ground/backend.ts'
import { openMailboxServer } from '../../../../tests/ground/mailboxServer.ts'
import { openMailServer } from '../../../../tests/ground/mailServer.ts'

let backend: TestBackend
let server: Awaited<ReturnType<typeof openMailServer>>
let workspaceId: string
/**
 * The backend holds this very object: tests change the port, the hourly limit or the mailbox in it
 * while the backend runs, and the next run goes by the new values.
 */
const settings: Record<string, string> = {}

beforeAll(async () => {
  // The mail server has to be open first, since its settings go into those that the backend is
  // opened with.
  server = await openMailServer()
  Object.assign(settings, server.settings, {
    MAIL_FROM: 'Sharewick <post@here.example>',
    ALLOW_LOCAL_CALLS: 'true',
    PAGE_URL: 'http://page.test',
  })
  backend = await openTestBackend(settings)
  workspaceId = await backend.workspace(await backend.user('ann'))
  // An app with a list of addresses, that remembers what it is told.
  await backend.context.engine.asOwner((db) =>
    db.exec(`
      create table app.test_readers (email text primary key, is_written boolean not null default false);
      create table app.test_news (event text, email text, told jsonb);
      create function app.test_told(p_events jsonb) returns void language sql as $$
        insert into app.test_news select e ->> 'event', l.email, e
        from jsonb_array_elements(p_events) e join public.mail_letters l on l.id = (e ->> 'id')::uuid $$;
      create function app.test_more(p_mailing uuid, p_most int) returns boolean language sql as $$
        with next as (
          update app.test_readers set is_written = true
          where email in (select email from app.test_readers where not is_written order by email limit p_most) returning email
        ), written as (
          insert into public.mail_letters (mailing_id, email, fields)
          select p_mailing, email, jsonb_build_object('first_name', split_part(email, '@', 1)) from next returning id
        )
        select count(*) >= p_most from written $$;
      select app.open_mail('test', 'app.test_told', 'app.test_more');`),
  )
})
afterAll(async () => {
  await backend.close()
  await server.close()
})
// Letters and replies are emptied in place, and cascade also empties the tables that refer to
// those named here. The workspace, the app "test" and the settings stay as the test before left
// them.
beforeEach(async () => {
  server.letters.length = 0
  server.replies.clear()
  await sql('truncate app.test_readers, app.test_news')
  await sql('truncate public.mailings, public.heraldo_suppressions, app.mail_counts cascade')
})

const sql = async <Row>(text: string, params?: unknown[]) =>
  (await backend.context.engine.asOwner((db) => db.query<Row>(text, params))).rows

/** Has everything done that is due by now, also what was put off. */
async function run() {
  await sql(`update public.due_work set due_at = now() where status = 'waiting'`)
  // A letter in any other status keeps its due_at, so the test of a sender that disappeared has to
  // move that itself.
  await sql(`update public.mail_letters set due_at = now() where status = 'waiting'`)
  const { error } = await backend.service.functions.invoke('run-due-work')
  expect(error).toBeNull()
}

/**
 * Makes no letters itself. The readers go into a table from which app.test_more takes up to p_most
 * unwritten ones, marks them and adds a letter for each. It says that there is more whenever a
 * batch was full: with three readers and p_most 3 it returns true, and only the next, empty batch
 * returns false. An address is the key of that table, so it can't be given twice before the table
 * is emptied.
 */
async function mailing(readers: string[], fields: object = {}) {
  for (const email of readers) await sql('insert into app.test_readers values ($1)', [email])
  const { data, error } = await backend.service
    .from('mailings')
    .insert({
      workspace_id: workspaceId,
      app: 'test',
      can_leave: true,
      has_more: true,
      is_followed: true,
      subject: 'Hello {{first_name}}',
      html: '<body><p>Dear {{first_name}}, <a href="https://shop.example/茶?a=1&amp;b=2">read on</a></p></body>',
      footer: 'Northwind, 1 Main Street',
      from_name: 'Northwind',
      from_email: 'news@northwind.example',
      ...fields,
    })
    .select('id')
    .single()
  expect(error).toBeNull()
  await backend.service.rpc('wake_mail')
  return data!.id
}

const news = async () =>
  (
    await sql<{ told: string }>(
      `select event || ' ' || email as told from app.test_news order by email, event`,
    )
  ).map(({ told }) => told)

/** The letter to an address, with its lines and signs put together again. */
const letterTo = (email: string) =>
  (server.lettersTo(email)[0] ?? '')
    .replace(/\r\n[ \t]+/g, ' ')
    .replace(/=\r\n/g, '')
    .replace(/=([0-9A-F]{2})/g, (_, code) => String.fromCharCode(Number.parseInt(code, 16)))

/**
 * Links are cut out of HTML, where & is written as &amp;, so that is undone first. The request
 * goes straight to the backend's handler and no redirect is followed, which lets tests read its
 * status and location.
 */
const open = (link: string, method = 'GET', agent = '') =>
  backend.app.fetch(
    new Request(link.replaceAll('&amp;', '&'), { method, headers: { 'user-agent': agent } }),
  )

it('writes to each reader once, by name, with a way to answer and to leave', async () => {
  await mailing(['ann@a.example', 'bo@a.example', 'cy@a.example'])
  await run()
  // Nothing is left to do here. A second letter to anyone would show in the list below.
  await run()
  expect(server.letters.map(({ to }) => to).sort()).toEqual([
    'ann@a.example',
    'bo@a.example',
    'cy@a.example',
  ])
  expect(await news()).toEqual(['sent ann@a.example', 'sent bo@a.example', 'sent cy@a.example'])
  const letter = letterTo('ann@a.example')
  // Nobody has proved that this sender is theirs, so it is only where answers go.
  expect(letter).toContain('From: Northwind <post@here.example>')
  expect(letter).toContain('Reply-To: news@northwind.example')
  expect(letter).toContain('Subject: Hello ann')
  expect(letter).toContain('List-Unsubscribe-Post: List-Unsubscribe=One-Click')
  expect(letter).toContain('Northwind, 1 Main Street')
  // Stands in the plain text of the letter, where a link becomes its words with the address in
  // brackets behind them.
  expect(letter).toContain('Dear ann, read on (http')
})

it('counts opens and clicks, and leads nowhere but to where the letter said', async () => {
  await mailing(['ann@a.example'])
  await run()
  const letter = letterTo('ann@a.example')
  const click = /href="([^"]+click=[^"]+)"/.exec(letter)![1]!
  const there = await open(click)
  // The address comes back as a browser would send it: 茶 as its three UTF-8 bytes E8 8C B6, and
  // &amp; as a plain &.
  expect(there.headers.get('location')).toBe('https://shop.example/%E8%8C%B6?a=1&b=2')
  // The destination stands readable in the link, but another host in its place is refused, so the
  // link can't be used to lead people elsewhere.
  expect((await open(click.replace('shop.example', 'evil.example'))).status).toBe(404)
  expect((await open(/src="([^"]+open=[^"]+)"/.exec(letter)![1]!)).status).toBe(200)
  // The link to an article can be passed on, and nobody unsubscribes its reader with it.
  const key = /click=([^&]+)/.exec(click)![1]!
  expect((await open(`http://backend.test/functions/v1/letter?leave=${key}`, 'POST')).status).toBe(
    404,
  )
  // Has to be looked at right after the click, which is told with a delay.
  expect(await news()).toEqual(['opened ann@a.example', 'sent ann@a.example'])
  // Once it is clear that no program opens all there is.
  await expect.poll(news).toContain('clicked ann@a.example')
})

it.each<[string, (link: string, other: string) => Promise<unknown>]>([
  [
    'looks first and loads then',
    async (link) => {
      await open(link, 'HEAD')
      await open(link)
    },
  ],
  ['opens several links at once', async (link, other) => Promise.all([open(link), open(other)])],
  [
    'calls itself a bot',
    async (link) => open(link, 'GET', 'Mozilla/5.0 (compatible; ScanBot/2.1)'),
  ],
])('leads a program that %s on, and counts no click', async (_, visit) => {
  const link = (path: string) => `<a href="https://shop.example/${path}">read</a>`
  // Two links in each letter, so that a program has a second one to open. The other reader's
  // letter serves for the person.
  await mailing(['ann@a.example', 'bo@a.example'], { html: link('a') + link('b') })
  await run()
  const linksTo = (email: string) =>
    [...letterTo(email).matchAll(/href="([^"]+click=[^"]+)"/g)].map(([, found]) => found!)
  const [first, second] = linksTo('ann@a.example')
  await visit(first!, second!)
  // A person at the same time.
  const there = await open(linksTo('bo@a.example')[0]!, 'GET', 'Mozilla/5.0 (CUBOT NOTE 20)')
  expect(there.status).toBe(302)
  // Waiting for this click first gives the next line its meaning: the visits to the other letter
  // came earlier, so a click counted there would have been told by now too.
  await expect.poll(news).toContain('clicked bo@a.example')
  expect(await news()).not.toContain('clicked ann@a.example')
})

it('lets a reader leave by a press, not by opening the link, and never writes again', async () => {
  await mailing(['ann@a.example'])
  await run()
  const link = /List-Unsubscribe: <([^>]+)>/.exec(server.lettersTo('ann@a.example')[0]!)![1]!
  // A plain GET only leads to a page, as programs that check mail open links as well. The reader
  // leaves by the POST below, which mail programs send for List-Unsubscribe-Post.
  expect((await open(link)).headers.get('location')).toContain('http://page.test/mail/')
  expect(await news()).toEqual(['sent ann@a.example'])
  expect((await open(link, 'POST')).status).toBe(200)

  await sql('truncate app.test_readers, app.test_news')
  // Written in capitals this time: whoever left stays away however their address is spelled.
  await mailing(['ANN@a.example', 'bo@a.example'])
  await run()
  expect(await news()).toEqual(['dropped ANN@a.example', 'sent bo@a.example'])
  // What they ask for themselves still reaches them.
  await mailing(['ann@a.example'], { can_leave: false })
  await run()
  // One from the first mailing and one from the third. The second was dropped.
  expect(server.lettersTo('ann@a.example')).toHaveLength(2)

  const member = await backend.user('eve')
  await backend.service
    .from('workspace_members')
    .insert({ workspace_id: workspaceId, user_id: member.id, role: 'editor' })
  await member.client.from('heraldo_suppressions').delete().eq('value', 'ann@a.example')
  // The delete above reports no error that is looked at, so the row itself is counted. "select
  // from" without columns still returns one empty row for each row found.
  expect(await sql('select from public.heraldo_suppressions')).toHaveLength(1)
})

// Each case gives the server's reply, the events told after one run and the number of addresses
// that are blocked from then on. Only a lasting refusal blocks an address. A hang-up leaves open
// whether the letter arrived, so it is told as uncertain and not tried again.
it.each<[string, string, string[], number]>([
  ['says there is no such address', '550 5.1.1 No such user', ['failed x@a.example'], 1],
  ['asks to come back later', '451 4.7.1 Greylisted', [], 0],
  ['takes it and hangs up', 'hang up', ['uncertain x@a.example'], 0],
])('when the server %s', async (_, reply, expected, suppressed) => {
  server.replies.set('x@a.example', reply)
  await mailing(['x@a.example'])
  await run()
  expect(await news()).toEqual(expected)
  expect(await sql('select from public.heraldo_suppressions')).toHaveLength(suppressed)
  server.replies.clear()
  // Counting starts here, so it doesn't matter whether the server kept anything of the first try.
  const before = server.letters.length
  await run()
  // Only what surely never left goes out again.
  expect(server.letters.length - before).toBe(expected.length ? 0 : 1)
})

it('keeps everything while the server is away', async () => {
  const port = settings.SMTP_PORT!
  // No connection comes about on this port, so the letter surely never left. It is held and may go
  // out later, unlike one that was cut off on its way.
  settings.SMTP_PORT = '1'
  await mailing(['ann@a.example'])
  await run()
  expect(await news()).toEqual(['held ann@a.example'])
  settings.SMTP_PORT = port
  await run()
  expect(server.lettersTo('ann@a.example')).toHaveLength(1)
})

it('never repeats what was on its way when the sender disappeared, and soon says so of a personal letter', async () => {
  const many = await mailing(['ann@a.example'])
  const one = await mailing([], { can_leave: false, has_more: false })
  await sql(`insert into public.mail_letters (mailing_id, email) values ($1, 'bo@a.example')`, [
    one,
  ])
  await sql(`insert into public.mail_letters (mailing_id, email) values ($1, 'cy@a.example')`, [
    one,
  ])
  // Claims the letters as a sender would and then does nothing more, as if that sender had died.
  await backend.service.rpc('claim_letters', { p_most: 20 })
  const begin = async (email: string, p_attempts: number) => {
    const [{ id }] = (await sql<{ id: string }>(
      'select id from public.mail_letters where email = $1',
      [email],
    )) as [{ id: string }]
    // True lets a sender go ahead with the letter. False tells it that the letter is no longer its
    // to send.
    return (await backend.service.rpc('begin_letter', { p_id: id, p_attempts })).data
  }
  expect(await begin('bo@a.example', 1)).toBe(true)
  // A claim puts due_at ahead. One minute less is enough to make the two personal letters due, but
  // not the one of the mailing, which therefore doesn't appear in the news until its due_at is set
  // to now.
  await sql(`update public.mail_letters set due_at = due_at - interval '1 minute'`)
  await run()
  // The server had heard nothing of the other one, and whoever was to send it comes too late.
  expect(await news()).toEqual(['uncertain bo@a.example', 'sent cy@a.example'])
  expect(await begin('cy@a.example', 1)).toBe(false)
  await sql(`update public.mail_letters set due_at = now() where mailing_id = $1`, [many])
  await run()
  expect(await news()).toEqual([
    'uncertain ann@a.example',
    'uncertain bo@a.example',
    'sent cy@a.example',
  ])
  // Neither uncertain letter was sent by anyone, and still neither is repeated: a letter too few
  // is preferred to one that comes twice.
  expect(server.letters.map(({ to }) => to)).toEqual(['cy@a.example'])
  // It was only slow.
  const [letter] = await sql<{ id: string }>(
    `select id from public.mail_letters where email = 'bo@a.example'`,
  )
  // A late report is still taken after "uncertain" was told, and the app hears of it.
  await backend.service.rpc('note_letters', { p_events: [{ id: letter!.id, event: 'sent' }] })
  expect(await news()).toContain('sent bo@a.example')
})

it('keeps to the hour of the server and the day of a domain, and lets people go first', async () => {
  settings.MAIL_PER_HOUR = '10'
  const many = Array.from({ length: 30 }, (_, n) => `r${n}@a.example`)
  const first = await mailing(many)
  await run()
  // A tenth of the hour stays free.
  expect(server.letters).toHaveLength(9)
  await mailing([], { can_leave: false, has_more: false }).then((id) =>
    sql(`insert into public.mail_letters (mailing_id, email) values ($1, 'answer@a.example')`, [
      id,
    ]),
  )
  await run()
  // The tenth letter of the hour, which the mailing had to leave free, goes to the personal one
  // although 21 readers are still waiting.
  expect(server.letters.map(({ to }) => to).slice(9)).toEqual(['answer@a.example'])
  delete settings.MAIL_PER_HOUR

  // Forgets the ten letters counted so far, so that from here on only the domain's limit of five a
  // day holds anything back.
  await sql('truncate app.mail_counts')
  await sql(
    `insert into public.mail_senders (workspace_id, address, proven_at, per_day) values ($1, 'northwind.example', now(), 5)`,
    [workspaceId],
  )
  await run()
  await run()
  // Ten from before and five for this day. The second run adds none.
  expect(server.letters).toHaveLength(15)
  // Without this row the daily limit is gone, so it is the pause alone that keeps the count at 15
  // below.
  await sql(`delete from public.mail_senders`)
  await backend.service.from('mailings').update({ status: 'paused' }).eq('id', first)
  await run()
  expect(server.letters).toHaveLength(15)
  await backend.service.from('mailings').update({ status: 'active' }).eq('id', first)
  await backend.service.rpc('wake_mail')
  await run()
  // All 30 readers and the one personal letter, with nobody left out or written to twice by the
  // limits and the pause.
  expect(server.letters).toHaveLength(31)
})

it('keeps the fault of one app from everybody else', async () => {
  // The working function is kept under another name, and one that fails on each call takes its
  // place.
  await sql(`alter function app.test_told rename to told_well`)
  await sql(
    `create function app.test_told(p_events jsonb) returns void language sql as 'select 1 / 0'`,
  )
  await sql(`update app.mail_apps set told = 'app.test_told' where app = 'test'`)
  await mailing(['ann@a.example'])
  await run()
  expect(server.lettersTo('ann@a.example')).toHaveLength(1)
  await sql(`update app.mail_apps set told = 'app.told_well' where app = 'test'`)
  // The letter went out although the app couldn't be told. What it missed was kept and reaches it
  // now that its function works. The app stays with told_well after this test, which writes to the
  // same table.
  await run()
  expect(await news()).toEqual(['sent ann@a.example'])
})

it('sends a single letter for an app, in the thread that it answers', async () => {
  const mail = {
    subject: 'Your offer',
    html: '<p>Here it is</p>',
    from_email: 'ann@northwind.example',
  }
  await sql(`select app.send_letter('test', $1, 'bo@a.example', $2, '<question@bo.example>')`, [
    workspaceId,
    mail,
  ])
  await run()
  const letter = letterTo('bo@a.example')
  expect(letter).toContain('In-Reply-To: <question@bo.example>')
  expect(letter).not.toContain('List-Unsubscribe')
  // Once the address is proven, it may stand in From itself. Before that, letters go out under the
  // address of the installation.
  await sql(
    `insert into public.mail_senders (workspace_id, address, proven_at) values ($1, 'ann@northwind.example', now())`,
    [workspaceId],
  )
  await sql(`select app.send_letter('test', $1, 'cy@a.example', $2)`, [workspaceId, mail])
  await run()
  expect(letterTo('cy@a.example')).toContain('From: ann@northwind.example')
})

it('reads bounces, complaints, answers and goodbyes from the mailbox, and believes no forged one', async () => {
  const mailbox = await openMailboxServer()
  Object.assign(settings, mailbox.settings)
  await mailing(['ann@a.example', 'bo@a.example', 'cy@a.example', 'di@a.example', 'eve@a.example'])
  await run()
  const marks = new Map<string, string>()
  // The part of the Message-ID before the @ is the letter's id, a dot and its secret mark.
  // Whatever comes back has to carry both to be believed.
  for (const { to, text } of server.letters)
    marks.set(to, /Message-ID:\s*<([^@]+)@/i.exec(text)![1]!)
  const markOf = (name: string) => marks.get(`${name}@a.example`)!
  const goodbye = /mailto:returns@here.example\?subject=(leave%20[\w.-]+)/.exec(
    server.lettersTo('di@a.example')[0]!,
  )!
  // A notice of non-delivery as servers write it: the status says what kind of failure it was, and
  // the returned headers at the end say which letter it is about.
  const returned = (mark: string, status: string) => `From: MAILER-DAEMON@a.example
Subject: Undelivered
Content-Type: multipart/report; report-type=delivery-status; boundary="x"

--x
Content-Type: text/plain

Sorry.
--x
Content-Type: message/delivery-status

Reporting-MTA: dns; a.example

Action: failed
Status: ${status}
Diagnostic-Code: smtp; 550 ${status} No such user
--x
Content-Type: text/rfc822-headers

Message-ID: <${mark}@here.example>
--x--
`
  mailbox.receive(returned(markOf('ann'), '5.1.1'))
  // The right id, its first 36 characters, with a made-up mark: the letter is found, but the marks
  // differ, so nothing is told of eve.
  mailbox.receive(returned(`${markOf('eve').slice(0, 36)}.${'0'.repeat(32)}`, '5.1.1'))
  mailbox.receive(`From: fbl@a.example
Content-Type: multipart/report; report-type=feedback-report; boundary="x"

--x
Content-Type: message/feedback-report

Feedback-Type: abuse
--x
Content-Type: message/rfc822

X-Letter: ${markOf('bo')}
Subject: Hello

Text
--x--
`)
  // "more" has to end its own line, as the next header follows it directly.
  const answer = (more: string, text: string) =>
    mailbox.receive(`From: Cy <cy@a.example>
Subject: Re: Hello
In-Reply-To: <${markOf('cy')}@here.example>
${more}Content-Type: text/html

<p>${text}</p>
`)
  // Dropped, since this app isn't one of those that are shown automatic answers. The one "replied"
  // below therefore comes from the second answer.
  answer('Auto-Submitted: auto-replied\n', 'I am away.')
  answer('', 'I am <b>back</b>.')
  // The link holds the subject with %20 for the space. It is decoded as a mail program would do,
  // or "leave" wouldn't be recognised.
  mailbox.receive(`From: Di <di@a.example>\nSubject: ${decodeURIComponent(goodbye[1]!)}\n\n`)
  mailbox.receive('From: someone@else.example\nSubject: Hi\n\nNothing of ours.\n')
  await sql('truncate app.test_news')
  // Messages read in the first run mustn't count again in the second: reading goes on after the
  // last uid that was noted.
  await run()
  await run()
  expect(await news()).toEqual([
    'bounced ann@a.example',
    'complained bo@a.example',
    'replied cy@a.example',
    'left di@a.example',
  ])
  const [reply] = await sql<{ told: object }>(
    `select told from app.test_news where event = 'replied'`,
  )
  expect(reply!.told).toMatchObject({
    from: 'cy@a.example',
    text: 'I am back.',
  })
  // Whoever bounced, complained or left is blocked, each with the reason. The one who answered
  // isn't, nor is eve, whose notice was forged.
  expect(await sql('select value, reason from public.heraldo_suppressions order by value')).toEqual(
    [
      { value: 'ann@a.example', reason: 'hard_bounce' },
      { value: 'bo@a.example', reason: 'complaint' },
      { value: 'di@a.example', reason: 'unsubscribed' },
    ],
  )
  for (const name of Object.keys(mailbox.settings)) delete settings[name]
  await mailbox.close()
})
