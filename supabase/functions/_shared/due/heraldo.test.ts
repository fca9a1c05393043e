/*
 * Tests newsletters from import to inbox against a real test backend and a mail server that keeps
 * what it receives. All tests share one workspace, its readers and the settings, and they run in
 * order: later ones count on the readers that earlier ones left behind. A test usually imports
 * readers, creates and starts a campaign, calls run() to do the waiting work and then looks at the
 * letters that arrived. Whoever adds or removes a reader for good changes the totals further down.
 */
import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, it } from 'vitest'
import {
  openTestBackend,
  type TestBackend,
  type TestUser,
} from '../../../../tests/ground/backend.ts'
import { openMailServer } from '../../../../tests/ground/mailServer.ts'

let backend: TestBackend
let server: Awaited<ReturnType<typeof openMailServer>>
let ann: TestUser
let ben: TestUser
let vic: TestUser
let workspaceId: string
/**
 * The backend is opened with this very object, and tests change it afterwards to alter limits or
 * the mail host. Each of them has to put its change back, or the tests after it run under the
 * wrong settings.
 */
const settings: Record<string, string> = {}

// The mail server comes first because its settings must be in place when the backend opens. Ann
// owns the workspace, Ben edits and Vic only looks, and the tests on rights lean on these three
// roles.
beforeAll(async () => {
  server = await openMailServer()
  Object.assign(settings, server.settings, {
    ALLOW_LOCAL_CALLS: 'true',
    MAIL_FROM: 'Post <post@here.example>',
  })
  backend = await openTestBackend(settings)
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
 * Goes straight to the engine as owner, for states that no user could bring about, such as moving
 * a sending time into the past.
 */
const sql = async <Row>(text: string, params?: unknown[]) =>
  (await backend.context.engine.asOwner((db) => db.query<Row>(text, params))).rows

/**
 * Makes waiting work due at once instead of waiting for its time, then does it. The daily care is
 * left out, since it would change tags and scores in the middle of other tests; the one test about
 * it makes it due by itself.
 */
async function run() {
  await sql(
    `update public.due_work set due_at = now() where status = 'waiting' and kind <> 'heraldo-daily'`,
  )
  expect((await backend.service.functions.invoke('run-due-work')).error).toBeNull()
}

/**
 * Imports as Ann and gives each reader the tag 'all'. The whole list goes in as one part, so
 * total_rows equals the number of rows sent.
 */
async function importReaders(emails: string[], mode = 'skip', p_audience_id?: string) {
  const { error } = await ann.client.rpc('heraldo_import_rows', {
    p_workspace_id: workspaceId,
    p_job: { file_name: 'readers.csv', total_rows: emails.length },
    p_columns: ['email'],
    p_mode: mode,
    p_rows: emails.map((email) => ({ email, tags: ['all'] })),
    p_audience_id,
  })
  expect(error).toBeNull()
}

/**
 * The subject is the name unless values say otherwise, and to() finds letters by subject, so each
 * campaign that is counted needs a name of its own. The values are spread last and can replace any
 * default, the content included.
 */
async function campaign(name: string, values: object = {}) {
  const { data, error } = await ann.client
    .from('heraldo_campaigns')
    .insert({
      workspace_id: workspaceId,
      name,
      subject: name,
      content: { blocks: [{ type: 'text', content: { text: 'Dear {{first_name}}' } }] },
      ...values,
    })
    .select('id')
    .single()
  expect(error).toBeNull()
  return data!.id
}

const start = (id: string, user = ann) =>
  user.client.rpc('heraldo_start_campaign', { p_campaign_id: id })
/**
 * The \r closes the header line, so 'Topic 1' wouldn't also find a 'Topic 10'. Addresses are
 * sorted because the order of sending isn't fixed, and duplicates stay in, so that a letter sent
 * twice shows.
 */
const to = (subject: string) =>
  server.letters
    .filter(({ text }) => text.includes(`Subject: ${subject}\r`))
    .map((letter) => letter.to)
    .sort()

it('sends a campaign once to each who may get it, and never again to who left', async () => {
  await importReaders(['a@x.example', 'b@x.example', 'c@x.example'])
  // The same person, typed in by hand.
  await ann.client
    .from('heraldo_subscribers')
    .insert({ workspace_id: workspaceId, email: 'A@x.example' })
  const first = await campaign('First')
  // 42501 is the Postgres code for a missing right: a viewer can't start a campaign.
  expect((await start(first, vic)).error?.code).toBe('42501')
  // Two starts at the same moment, as from a double click, must end in one and the same job.
  const [one, two] = await Promise.all([start(first), start(first)])
  expect(one.data!.id).toBe(two.data!.id)
  await run()
  // Four addresses were entered, but 'a' and 'A' are one person, so three letters go out. Which
  // spelling is used is left open, hence the lower case.
  expect(to('First').map((email) => email.toLowerCase())).toEqual([
    'a@x.example',
    'b@x.example',
    'c@x.example',
  ])
  const { data: figures } = await vic.client.rpc('heraldo_figures', { p_workspace_id: workspaceId })
  expect(figures).toMatchObject([{ campaign_id: first, sent: 3, delivered: 3, opened: 0 }])
  expect(await sql('select status, sent, processed from public.heraldo_send_jobs')).toEqual([
    { status: 'completed', sent: 3, processed: 3 },
  ])
  expect((await start(first)).error?.message).toContain('went out already')

  const link = /List-Unsubscribe: <([^>]+)>/.exec(server.lettersTo('b@x.example')[0]!)![1]!
  // A bare POST to the link from the header is how mail programs unsubscribe with one click,
  // without a login or a page.
  await backend.app.fetch(new Request(link, { method: 'POST' }))
  // Three ways in which a colleague might bring back someone who left: deleting and importing them
  // anew, then clearing the date. The second campaign must still go to 'a' and 'c' alone.
  await ann.client.from('heraldo_subscribers').delete().eq('email', 'b@x.example')
  await importReaders(['b@x.example'])
  const back = { unsubscribed_at: null }
  await ann.client.from('heraldo_subscribers').update(back).eq('email', 'b@x.example')
  await start(await campaign('Second'))
  await run()
  expect(to('Second').map((email) => email.toLowerCase())).toEqual(['a@x.example', 'c@x.example'])

  // Only they themselves come back.
  const key = new URL(link).searchParams.get('leave')
  // A client without a login, as a reader has none; the key from their own link is what identifies
  // them.
  const page = await backend.client().functions.invoke('heraldo-reader', {
    body: { key, choices: { back: true, categories: ['Events'], frequency: 'Daily digest' } },
  })
  expect(page.data).toMatchObject({ has_left: false, preferences: { categories: ['Events'] } })
  // The reader has just chosen a daily digest and had a letter moments ago, so the earlier sends
  // are moved back two days to leave room for the third.
  await sql(`update public.heraldo_sends set sent_at = now() - interval '2 days'`)
  await start(await campaign('Third'))
  await run()
  expect(to('Third')).toContain('b@x.example')
})

it('binds what was reviewed to what goes out', async () => {
  const id = await campaign('Reviewed')
  const { data: review } = await ann.client.rpc('heraldo_ask_for_review', { p_campaign_id: id })
  const { data: seen } = await ben.client
    .from('heraldo_campaigns')
    .select('updated_at')
    .eq('id', id)
    .single()
  // p_seen is the state that Ben had on his screen. Sending it along lets the database notice a
  // change between his reading and his decision.
  const approval = { p_id: review!.id, p_status: 'approved', p_seen: seen!.updated_at }
  const decide = (user: TestUser) => user.client.rpc('heraldo_review', approval)
  expect((await start(id)).error?.message).toContain('nobody has approved')
  // Ann asked for the review, so she can't grant it herself, although she owns the workspace.
  expect((await decide(ann)).error?.message).toContain('Somebody else')
  expect((await decide(vic)).error?.code).toBe('42501')
  expect((await decide(ben)).error).toBeNull()
  await ann.client.from('heraldo_campaigns').update({ subject: 'Something else' }).eq('id', id)
  expect((await start(id)).error?.message).toContain('changed after it was approved')
  // The approval still carries the old p_seen, so deciding again on the changed campaign is
  // refused.
  expect((await decide(ben)).error?.message).toContain('has changed since you opened it')
  // Neither the status nor the need for approval can be written directly, or the whole review
  // could be skipped with one update.
  for (const forged of [{ status: 'sent' }, { needs_approval: false }]) {
    const { error } = await ann.client.from('heraldo_campaigns').update(forged).eq('id', id)
    expect(error?.code).toBe('42501')
  }

  // What is changed while the reviewer reads isn't approved along with the rest, and taking the request back frees nobody.
  const { data: second } = await ann.client.rpc('heraldo_ask_for_review', { p_campaign_id: id })
  const say = (subject: string) =>
    ann.client.from('heraldo_campaigns').update({ subject }).eq('id', id)
  // Sends no p_seen, so the refusal below must come from comparing the campaign with its state
  // when the review was asked for.
  const approve = (p_id: string) => ben.client.rpc('heraldo_review', { p_id, p_status: 'approved' })
  await say('Slipped in')
  expect((await approve(second!.id)).error?.message).toContain('since the review was asked for')
  const { data: third } = await ann.client.rpc('heraldo_ask_for_review', { p_campaign_id: id })
  await ann.client.rpc('heraldo_withdraw_review', { p_id: third!.id })
  // Even with all approval rows gone the campaign still waits for one: the need is kept with the
  // campaign and doesn't follow from the rows.
  await sql('delete from public.heraldo_approvals where campaign_id = $1', [id])
  expect((await start(id)).error?.message).toContain('nobody has approved')
  const { data: last } = await ann.client.rpc('heraldo_ask_for_review', { p_campaign_id: id })
  expect((await approve(last!.id)).error).toBeNull()
  // Null means that nothing stands in the way. A failed call gives undefined instead, which
  // toBeNull rejects, so an error can't pass for a clear campaign.
  const gap = async () =>
    (await ann.client.rpc('heraldo_check_campaign', { p_campaign_id: id })).data?.[0]?.gap
  expect(await gap()).toBeNull()

  // Corrected once it is planned, it needs another look, and gets it without being taken back.
  const p_at = new Date(Date.now() + 86_400_000).toISOString()
  // Planned for 86,400,000 ms from now, which is one day, so that the campaign is waiting but not
  // yet sent while it is corrected.
  await ann.client.rpc('heraldo_start_campaign', { p_campaign_id: id, p_at }).throwOnError()
  await say('Without the typo')
  expect(await gap()).toContain('changed after it was approved')
  const { data: again } = await ann.client.rpc('heraldo_ask_for_review', { p_campaign_id: id })
  expect((await approve(again!.id)).error).toBeNull()
  expect(await gap()).toBeNull()

  // A tag by another name means the same readers. Joined with one that others have, it doesn't.
  await sql(`update public.heraldo_subscribers set tags = '{tea}' where email = 'a@x.example'`)
  await sql(`update public.heraldo_subscribers set tags = '{coffee}' where email = 'c@x.example'`)
  // The segment means readers tagged 'tea', which is one person now. Under the name 'tee' it is
  // still that person; joined with 'coffee' it would take in a second one whom nobody approved.
  const conditions = { conditions: [{ field: 'tags', operator: 'contains', value: 'tea' }] }
  const { data: segment } = await ann.client
    .from('heraldo_segments')
    .insert({ workspace_id: workspaceId, name: 'Tea', conditions })
    .select('id')
    .single()
    .throwOnError()
  await ann.client.from('heraldo_campaigns').update({ segment_id: segment.id }).eq('id', id)
  const { data: meant } = await ann.client.rpc('heraldo_ask_for_review', { p_campaign_id: id })
  expect((await approve(meant!.id)).error).toBeNull()
  const rename = async (p_from: string, p_to: string) => {
    const asked = { p_workspace_id: workspaceId, p_from, p_to }
    // Each call renames a part and returns something as long as more is left. Without throwOnError
    // a failed call would have no data either, and the loop would end as if the work were done.
    while ((await ann.client.rpc('heraldo_change_tag', asked).throwOnError()).data);
  }
  await rename('tea', 'tee')
  expect(await gap()).toBeNull()
  await rename('tee', 'coffee')
  expect(await gap()).toContain('changed after it was approved')
  // Takes the plan back, so that the campaign doesn't go out in the middle of a later test.
  const cancel = { p_campaign_id: id, p_action: 'cancel' }
  await ann.client.rpc('heraldo_change_campaign', cancel).throwOnError()
})

it('is approved by whoever was asked, and never by somebody who wrote in it', async () => {
  const dan = await backend.user('dan')
  const place = { workspace_id: workspaceId, user_id: dan.id, role: 'editor' } as const
  await backend.service.from('workspace_members').insert(place).throwOnError()
  const id = await campaign('Asked')
  const asked = { p_campaign_id: id, p_reviewer_email: ben.email }
  const ask = async (who: TestUser) => {
    const { data } = await who.client.rpc('heraldo_ask_for_review', asked).throwOnError()
    return { p_id: data.id, p_status: 'approved' }
  }
  // Dan asks and names Ben, so Ann is refused for not being the one asked, and Dan for having
  // asked himself.
  const review = await ask(dan)
  for (const [who, reason] of [
    [ann, /was asked to review/],
    [dan, /Somebody else/],
  ] as const) {
    const { error } = await who.client.rpc('heraldo_review', review)
    expect(error).toMatchObject({ code: '42501', message: expect.stringMatching(reason) })
  }
  // By changing the subject Ben becomes one of the writers. He can't be asked any more, which is
  // answered as a conflict (PT409 makes PostgREST reply with status 409), and an open request
  // doesn't let him in either.
  await ben.client.from('heraldo_campaigns').update({ subject: 'Mine' }).eq('id', id).throwOnError()
  expect((await dan.client.rpc('heraldo_ask_for_review', asked)).error?.code).toBe('PT409')
  const open = { ...asked, p_reviewer_email: undefined }
  const anyone = await ann.client.rpc('heraldo_ask_for_review', open).throwOnError()
  const decided = { p_id: anyone.data.id, p_status: 'approved' }
  const own = await ben.client.rpc('heraldo_review', decided)
  expect(own.error?.message).toMatch(/wrote in this campaign/)
  // Dan may decide this time, since Ann made the request and he wrote nothing in the campaign.
  expect((await dan.client.rpc('heraldo_review', decided)).error).toBeNull()
})

it('sends the texts of dynamic rules as they were approved', async () => {
  await importReaders(['rule@x.example'])
  const rules = ann.client.from('heraldo_dynamic_content_rules')
  const { data: rule } = await rules
    .insert({
      workspace_id: workspaceId,
      name: 'Greeting',
      condition_field: 'email',
      condition_operator: 'is_set',
      condition_value: '',
      match_content: { text: 'Approved words' },
    })
    .select('id')
    .single()
  const say = (text: string) => rules.update({ match_content: { text } }).eq('id', rule!.id)
  const id = await campaign('Dynamic', {
    content: { blocks: [{ type: 'dynamic', content: { rule_id: rule!.id, text: 'Usual words' } }] },
  })
  const also_to = ['seed@provider.example']
  const body = { test_campaign_id: id, also_to }
  // A viewer can't send test letters, least of all to addresses of their own choice.
  expect((await vic.client.functions.invoke('heraldo-mail', { body })).error).not.toBeNull()
  await ann.client.functions.invoke('heraldo-mail', { body })
  await run()
  for (const email of [ann.email, ...also_to]) {
    const letter = server.lettersTo(email).at(-1)
    // A test letter shows the block's usual text and not the one from the rule. Its subject has no
    // prefix, and it carries the header for leaving like a real letter.
    expect(letter).toContain('Usual words')
    expect(letter).toContain('Subject: Dynamic\r')
    expect(letter).toContain('List-Unsubscribe: ')
  }
  const { data: review } = await ann.client.rpc('heraldo_ask_for_review', { p_campaign_id: id })
  await ben.client.rpc('heraldo_review', { p_id: review!.id, p_status: 'approved' })
  await say('Other words')
  expect((await start(id)).error?.message).toContain('changed after it was approved')
  // The approval belongs to the content and not to a time: once the rule says the approved words
  // again, that objection is gone. The reply address below is bound in the same way.
  await say('Approved words')
  const answersTo = (reply_to: string) =>
    ann.client.from('heraldo_settings').update({ reply_to }).eq('workspace_id', workspaceId)
  await answersTo('ann@elsewhere.example')
  expect((await start(id)).error?.message).toContain('changed after it was approved')
  await answersTo('')
  expect((await start(id)).error).toBeNull()
  await run()
  // The reader has an address, so the rule applies to them and its text replaces the usual one.
  expect(server.lettersTo('rule@x.example').at(-1)).toContain('Approved words')
})

it('writes to a segment or an audience alone, and refuses a segment that holds everyone', async () => {
  // Starts over with an empty list. The two readers imported next stay to the end and are part of
  // the totals below.
  await sql('delete from public.heraldo_subscribers')
  await importReaders(['vip@x.example', 'other@x.example'])
  await ann.client
    .from('heraldo_subscribers')
    .update({ tags: ['vip'] })
    .eq('email', 'vip@x.example')
  // Writes the conditions in groups, while other tests use a flat list; segments are read in both
  // forms. The cast gets past the column's generated type.
  const segment = async (conditions: object[]) =>
    (
      await ann.client
        .from('heraldo_segments')
        .insert({
          workspace_id: workspaceId,
          name: 'S',
          conditions: { groups: [{ logic: 'and', conditions }] } as never,
        })
        .select('id')
        .single()
    ).data!.id
  const empty = await campaign('Everyone', { segment_id: await segment([]) })
  expect((await start(empty)).error?.message).toContain('no condition')
  // The readers' tag is 'vip' in small letters, so this also shows that case doesn't matter.
  const vips = await segment([{ field: 'tags', operator: 'contains', value: 'VIP' }])
  await start(await campaign('Vips', { segment_id: vips }))
  await run()
  expect(to('Vips')).toEqual(['vip@x.example'])

  const { data: audience } = await ann.client
    .from('heraldo_audiences')
    .insert({ workspace_id: workspaceId, name: 'Asked first', double_optin: true })
    .select()
    .single()
  const { data: readers } = await ann.client.from('heraldo_subscribers').select('id')
  // Both readers are added, but the audience asks each of them first. Only 'other' confirms below,
  // so only 'other' gets its campaign.
  await ann.client.rpc('heraldo_add_to_audience', {
    p_audience_id: audience!.id,
    p_subscriber_ids: readers!.map(({ id }) => id),
  })
  await run()
  // Undoes the quoted-printable encoding of the raw letter: a line break after '=' is taken out
  // and '=3D' becomes '='. Otherwise 'leave=3Dabc' would give no usable key.
  const asked = server
    .lettersTo('other@x.example')
    .at(-1)!
    .replace(/=\r\n/g, '')
    .replaceAll('=3D', '=')
  const key = /leave=([\w.-]+)/.exec(asked)![1]
  await backend
    .client()
    .functions.invoke('heraldo-reader', { body: { key, choices: { confirm: true } } })
  await start(await campaign('Confirmed', { audience_id: audience!.id }))
  await run()
  expect(to('Confirmed')).toEqual(['other@x.example'])

  // Whoever came in with that list was promised silence until they answer.
  await importReaders(['asked@x.example'], 'skip', audience!.id)
  await start(await campaign('To all'))
  await run()
  expect(to('To all')).toEqual(['other@x.example', 'vip@x.example'])

  // Leaving by the question itself counts as well.
  const question = /leave=([\w.-]+)/.exec(
    server.lettersTo('asked@x.example')[0]!.replace(/=\r\n/g, '').replaceAll('=3D', '='),
  )
  await backend
    .client()
    .functions.invoke('heraldo-reader', { body: { key: question![1], leave: true } })
  const { data: gone } = await ann.client
    .from('heraldo_subscribers')
    .select('unsubscribed_at')
    .eq('email', 'asked@x.example')
    .single()
  expect(gone?.unsubscribed_at).not.toBeNull()
  // Takes the third reader out again, which leaves two for the counts that follow.
  await ann.client.from('heraldo_subscribers').delete().eq('email', 'asked@x.example')
})

/** Runs while the server may send so many more letters. */
async function runFor(letters: number) {
  const [sent] = await sql<{ n: number }>(
    `select sum(count)::int as n from app.mail_counts where key = 'server'`,
  )
  settings.MAIL_PER_HOUR = String(sent!.n + letters)
  await run()
  delete settings.MAIL_PER_HOUR
}

it('pauses, resumes and cancels the letters with the campaign', async () => {
  await importReaders(Array.from({ length: 60 }, (_, n) => `r${n}@y.example`))
  const id = await campaign('Paused')
  await start(id)
  const act = (p_action: string) =>
    ann.client.rpc('heraldo_change_campaign', { p_campaign_id: id, p_action })
  await runFor(10)
  const before = to('Paused').length
  // Guards the test itself: if nothing had gone out before the pause, an unchanged count would
  // prove nothing.
  expect(before).toBeGreaterThan(0)
  expect((await act('pause')).data).toBe('Campaign paused')
  await run()
  expect(to('Paused')).toHaveLength(before)
  await act('resume')
  await run()
  // 60 new readers and the two from before make 62. The set below has the same size, so nobody got
  // a letter on both sides of the pause.
  expect(to('Paused')).toHaveLength(62)
  expect(new Set(to('Paused')).size).toBe(62)
})

it('settles who gets a campaign when it starts', async () => {
  const conditions = (value: string) =>
    ({ conditions: [{ field: 'email', operator: 'contains', value }] }) as never
  const segments = () => ann.client.from('heraldo_segments')
  const { data: segment } = await segments()
    .insert({ workspace_id: workspaceId, name: 'Sixes', conditions: conditions('6@y.example') })
    .select('id')
    .single()
  const id = await campaign('Settled', { segment_id: segment!.id })
  await start(id)
  await runFor(3)
  const early = to('Settled').length
  await segments()
    .update({ conditions: conditions('y.example') })
    .eq('id', segment!.id)
  // This address fits the old conditions as well as the new ones, yet comes too late: the
  // recipients were settled at the start.
  await importReaders(['66@y.example'])
  await run()
  // Fewer than six had gone out when the segment changed, so the rest really was sent after the
  // change.
  expect(early).toBeLessThan(6)
  expect(to('Settled')).toEqual([6, 16, 26, 36, 46, 56].map((n) => `r${n}@y.example`).sort())
  await ann.client.from('heraldo_subscribers').delete().eq('email', '66@y.example')
})

it('leaves out whoever is suppressed or chose other topics, and says how many remain', async () => {
  const emails = ['free@t.example', 'other-topic@t.example', 'rarely@t.example', 'x@no.example']
  await importReaders(emails)
  await sql(`update public.heraldo_subscribers set tags = '{topic}' where email = any ($1)`, [
    emails,
  ])
  await sql(
    `insert into public.heraldo_subscriber_preferences (subscriber_id, workspace_id, categories, frequency)
    select id, workspace_id, case when email like 'other%' then '{Events & webinars}'::text[] end, case when email like 'rarely%' then 'Weekly' end
    from public.heraldo_subscribers where email in ('other-topic@t.example', 'rarely@t.example')`,
  )
  await ann.client
    .from('heraldo_suppressions')
    .insert({ workspace_id: workspaceId, entry_type: 'domain', value: 'no.example' })
  await ann.client
    .from('heraldo_settings')
    .update({
      preference_sections: [{ type: 'topics', options: ['Events & webinars', 'Industry news'] }],
    })
    .eq('workspace_id', workspaceId)
  const { data: segment } = await ann.client
    .from('heraldo_segments')
    .insert({
      workspace_id: workspaceId,
      name: 'Topic',
      conditions: { conditions: [{ field: 'tags', operator: 'contains', value: 'topic' }] },
    })
    .select('id')
    .single()
  const values = { segment_id: segment!.id, tags: ['Industry news'] }
  const first = await campaign('Topic 1', values)
  const count = (p_campaign_id: string) =>
    ann.client.rpc('heraldo_check_campaign', { p_campaign_id })
  // Two of the four remain: one reader wants only another topic than 'Industry news', and one
  // address lies in the suppressed domain.
  expect((await count(first)).data).toMatchObject([{ recipients: 2, gap: null }])
  await start(first)
  await run()
  expect(to('Topic 1')).toEqual(['free@t.example', 'rarely@t.example'])
  // Who wants a mail a week has had it.
  expect((await count(await campaign('Topic 2', values))).data).toMatchObject([
    { recipients: 1, gap: null },
  ])
  await ann.client.from('heraldo_subscribers').delete().in('email', emails)
})

it('reaches few people a day from a stranger’s new workspace, and says so', async () => {
  // Ben has no special role in the system, unlike Ann, so the daily limit applies to his
  // workspace.
  const own = await backend.workspace(ben)
  await ben.client
    .from('heraldo_settings')
    .insert({ workspace_id: own, company_name: 'Newcomer', company_address: '2 Main St' })
  await ben.client
    .from('heraldo_subscribers')
    .insert(Array.from({ length: 60 }, (_, n) => ({ workspace_id: own, email: `s${n}@s.example` })))
  const { data } = await ben.client
    .from('heraldo_campaigns')
    .insert({
      workspace_id: own,
      name: 'Hello',
      subject: 'Hello strangers',
      content: { blocks: [{ type: 'text', content: { text: 'Buy this' } }] },
    })
    .select('id')
    .single()
  await start(data!.id, ben)
  await run()
  // A second pass on the same day must not get past the limit: 50 of the 60 stay the total.
  await run()
  expect(to('Hello strangers')).toHaveLength(50)
  const job = ben.client.from('heraldo_send_jobs').select('status, error_message')
  // The job isn't failed but still sending, and its message tells the user why it rests.
  expect((await job.eq('campaign_id', data!.id)).data).toEqual([
    { status: 'sending', error_message: expect.stringContaining('limit for a day') },
  ])
  // Moves the counts back a day instead of waiting for one; then the last ten go out and nobody is
  // written to twice.
  await sql(
    `update app.mail_counts set since = since - interval '1 day' where key like 'many by %'`,
  )
  await sql(`update public.mailings set served_at = now()`)
  await run()
  expect(new Set(to('Hello strangers')).size).toBe(60)
})

it('keeps what was put away half sent, and goes on with the others', async () => {
  const id = await campaign('Half')
  const act = (p_action: string) =>
    ann.client.rpc('heraldo_change_campaign', { p_campaign_id: id, p_action })
  const own = () => ann.client.from('heraldo_campaigns')
  await start(id)
  await runFor(10)
  await act('archive')
  // Putting a campaign away doesn't open it for changes, since part of the readers already have
  // it.
  const changed = await own().update({ subject: 'Other' }).eq('id', id)
  expect(changed.error?.message).toContain('on its way')
  expect((await own().delete().eq('id', id)).error?.message).toContain('went out')
  await act('restore')
  const status = async () => (await own().select('status').eq('id', id).single()).data?.status
  // Restored, it doesn't carry on by itself; somebody has to start it again.
  expect(await status()).toBe('cancelled')
  const check = await ann.client.rpc('heraldo_check_campaign', { p_campaign_id: id })
  // Only those without a letter still count: after 10 letters it would be 62 - 10 = 52.
  expect(check.data).toMatchObject([{ recipients: 62 - to('Half').length, gap: null }])
  await start(id)
  await act('cancel')
  expect(await status()).toBe('cancelled')
  // Started, cancelled and started once more, it still reaches each of the 62 exactly once.
  await start(id)
  await run()
  expect(to('Half')).toHaveLength(62)
  expect(new Set(to('Half')).size).toBe(62)
})

it('keeps to the segment that it began with', async () => {
  const conditions = (value: string) =>
    ({ logic: 'and', conditions: [{ field: 'email', operator: 'starts_with', value }] }) as never
  const segments = () => ann.client.from('heraldo_segments')
  // 'r1' fits r1 and r10 to r19, eleven readers; the wider 'r' set later would fit all sixty.
  const { data: segment } = await segments()
    .insert({ workspace_id: workspaceId, name: 'Few', conditions: conditions('r1') })
    .select('id')
    .single()
  const id = await campaign('Few', { segment_id: segment!.id })
  await start(id)
  await runFor(4)
  expect(to('Few').length).toBeLessThan(11)
  await segments()
    .update({ conditions: conditions('r') })
    .eq('id', segment!.id)
  await run()
  expect(to('Few').filter((email) => !email.startsWith('r1'))).toEqual([])
  expect(to('Few')).toHaveLength(11)
})

it('holds to what a reader chose, also once they were deleted and imported', async () => {
  await importReaders(['quiet@q.example'])
  const blocks = [{ type: 'text', content: { text: 'Tell us {{page_url}}.' } }]
  await start(await campaign('Loud', { content: { blocks } }))
  await run()
  const [letter] = server.lettersTo('quiet@q.example')
  // Colleagues can't have a reader's own link sent on to them.
  expect(letter).toContain('Tell us.')
  const link = /List-Unsubscribe: <([^>]+)>/.exec(letter!)![1]!
  const body = {
    key: new URL(link).searchParams.get('leave'),
    choices: { frequency: 'Only important news' },
  }
  await backend.client().functions.invoke('heraldo-reader', { body })
  const readers = () => ann.client.from('heraldo_subscribers')
  // The choice must outlive the row of the reader, or deleting and importing would be a way around
  // it.
  await readers().delete().eq('email', 'quiet@q.example')
  await importReaders(['quiet@q.example'])
  const { data } = await ann.client
    .from('heraldo_subscriber_preferences')
    .select('frequency, heraldo_subscribers(email)')
    .eq('frequency', 'Only important news')
  expect(data).toMatchObject([{ heraldo_subscribers: { email: 'quiet@q.example' } }])

  await backend.app.fetch(new Request(link, { method: 'POST' }))
  // Spellings that could reach the same mailbox while looking like a new address. Each is refused,
  // so nobody who left gets back in under one; the address as second argument names the failing
  // case.
  for (const email of ['<quiet@q.example>', '"quiet"@q.example', 'quiet@q.example.']) {
    const disguised = await readers().insert({ workspace_id: workspaceId, email })
    expect(disguised.error?.message, email).toContain('is no e-mail address')
  }
  await readers().delete().eq('email', 'quiet@q.example')
})

it('sends again what may have been lost, once somebody asks, and counts it anew', async () => {
  await importReaders(['lost@z.example', 'gone@z.example'])
  // The server keeps the letter but hangs up before confirming, so the sender can't know whether
  // it arrived.
  server.replies.set('lost@z.example', 'hang up').set('gone@z.example', 'hang up')
  const id = await campaign('Lost')
  await start(id)
  await run()
  server.replies.clear()
  const job = () =>
    sql('select sent, failed, processed from public.heraldo_send_jobs where campaign_id = $1', [id])
  // The usual 62 went out, and these two count as failed.
  expect(await job()).toEqual([{ sent: 62, failed: 2, processed: 64 }])

  const link = /List-Unsubscribe: <([^>]+)>/.exec(server.lettersTo('gone@z.example')[0]!)![1]!
  await backend.app.fetch(new Request(link, { method: 'POST' }))
  const errors = () =>
    ann.client
      .from('heraldo_send_errors')
      .select('id, status, resolution')
      .eq('campaign_name', 'Lost')
      .order('subscriber_email')
  const { data: lost } = await errors()
  await ann.client.rpc('heraldo_retry_sends', { p_ids: lost!.map((each) => each.id) })
  await run()
  expect((await errors()).data).toMatchObject([
    { status: 'resolved', resolution: 'They had left by then.' },
    { status: 'resolved', resolution: 'It was sent after all.' },
  ])
  expect(server.lettersTo('gone@z.example')).toHaveLength(1)
  // The one sent again moves from failed to sent, 62 + 1 = 63. The one who left in between counts
  // as neither, and processed stays at 64.
  expect(await job()).toEqual([{ sent: 63, failed: 0, processed: 64 }])
  await ann.client.from('heraldo_subscribers').delete().like('email', '%@z.example')
})

it('counts who opens a mail before its sender has noted that it went out', async () => {
  const id = await campaign('Fast')
  await start(id)
  await run()
  // Puts one send back to the moment before it was noted. The send and its letter share an id, so
  // the same one is used for both tables.
  const [letter] = await sql<{ id: string }>(
    `update public.heraldo_sends set sent_at = null, delivered_at = null, status = 'waiting'
    where id = (select id from public.heraldo_sends where campaign_id = $1 limit 1) returning id`,
    [id],
  )
  await sql(`update public.mail_letters set status = 'sending' where id = $1`, [letter!.id])
  // The events come in the wrong order on purpose: the late 'sent' must not wipe out the click and
  // the opening.
  for (const event of ['clicked', 'opened', 'sent']) {
    const p_events = [{ id: letter!.id, event, url: 'https://x.example' }]
    expect((await backend.service.rpc('note_letters', { p_events })).error).toBeNull()
  }
  const { data } = await ann.client.rpc('heraldo_figures', {
    p_workspace_id: workspaceId,
    p_campaign_ids: [id],
  })
  expect(data).toMatchObject([{ opened: 1, clicked: 1 }])
})

it('says what is missing, and keeps the draft', async () => {
  const host = settings.SMTP_HOST!
  settings.SMTP_HOST = ''
  const id = await campaign('Nowhere')
  await start(id)
  await run()
  // Restored before anything is checked, so that a failing expectation doesn't leave the later
  // tests without a mail server.
  settings.SMTP_HOST = host
  const { data } = await ann.client
    .from('heraldo_campaigns')
    .select('status, heraldo_send_jobs(error_message)')
    .eq('id', id)
    .single()
  // The campaign falls back to a draft, so it can be started again once a server is set, and the
  // job keeps the reason.
  expect(data).toMatchObject({
    status: 'draft',
    heraldo_send_jobs: [{ error_message: expect.stringContaining('No mail server') }],
  })
})

it('lets colleagues talk about a campaign, each in their own name', async () => {
  const id = await campaign('Talked about')
  // Names Vic as the author although Ben sends it. The database puts in the person who is signed
  // in, as the check below shows.
  const comment = { campaign_id: id, body: 'Shorter, please', author_id: vic.id } as never
  const stranger = await backend.user('sue')
  expect((await stranger.client.from('heraldo_comments').insert(comment)).error?.code).toBe('42501')
  const { data } = await ben.client.from('heraldo_comments').insert(comment).select().single()
  expect(data).toMatchObject({ workspace_id: workspaceId, author_id: ben.id })
  const said = ann.client.from('heraldo_comments').update({ body: 'Longer' }).eq('id', data!.id)
  expect((await said).error?.code).toBe('42501')
  // Settling a comment is open to colleagues, changing its words is not. The query isn't sent
  // until it is awaited, so the filter added on the next line still applies.
  const settled = ann.client.from('heraldo_comments').update({ is_resolved: true })
  expect((await settled.eq('id', data!.id)).error).toBeNull()
  const answer = { campaign_id: id, body: 'I agree', parent_id: data!.id } as never
  await ann.client.from('heraldo_comments').insert(answer)
  const remove = async ({ client }: TestUser) =>
    (await client.from('heraldo_comments').delete().eq('id', data!.id).select('id')).data
  // A delete without the right to it gives no error but touches no row, so the returned rows are
  // what has to be checked.
  expect(await remove(ann)).toEqual([])
  expect(await remove(ben)).toHaveLength(1)
  const left = await ann.client.from('heraldo_comments').select('body').eq('campaign_id', id)
  // An answer outlives the comment it was given to.
  expect(left.data).toEqual([{ body: 'I agree' }])
})

it('looks after a workspace each day', async () => {
  await sql(
    `insert into public.heraldo_engagement_rules (workspace_id, name, trigger_field, operator, threshold, action_type, action_value, cooldown_days)
    values ($1, 'Tag', 'email', 'starts_with', 'vip', 'add_tag', 'found', 2147483647), ($1, 'Open', 'email', 'contains', '', 'add_tag', 'all of them', 7)`,
    [workspaceId],
  )
  // Ten mails, five of them opened and two clicked, the last one three days ago.
  const [reader] = await sql<{ id: string }>(
    `select id from public.heraldo_subscribers where email = 'r1@y.example'`,
  )
  // Clears what earlier campaigns sent to this reader, so that the score rests on the ten rows
  // below alone.
  await sql('delete from public.heraldo_sends where subscriber_id = $1', [reader!.id])
  await sql(
    `insert into public.heraldo_sends (workspace_id, campaign_id, subscriber_id, email, sent_at, opened_at, clicked_at)
    select workspace_id, c.id, $2, n || 'r1@y.example', now() - interval '4 days', case when n <= 5 then now() - interval '3 days' end,
      case when n <= 2 then now() - interval '3 days' end
    from (select * from public.heraldo_campaigns where workspace_id = $1 limit 1) c, generate_series(1, 10) n`,
    [workspaceId, reader!.id],
  )
  // run() passes over this kind, so it is made due here, and for this workspace only.
  await sql(
    `update public.due_work set due_at = now() where kind = 'heraldo-daily' and payload ->> 'workspace_id' = $1`,
    [workspaceId],
  )
  await run()
  expect(
    await sql('select engagement_score::int from public.heraldo_subscribers where id = $1', [
      reader!.id,
    ]),
  ).toEqual([{ engagement_score: 69 }])
  expect(
    await sql(`select email from public.heraldo_subscribers where tags && '{found,all of them}'`),
  ).toEqual([{ email: 'vip@x.example' }])
  // 62 is everybody in the workspace, counted for the segment without conditions. Postgres puts
  // nulls first in descending order, so a segment left without a count would show up here as well.
  expect(
    await sql('select match_count from public.heraldo_segments order by match_count desc limit 1'),
  ).toEqual([{ match_count: 62 }])
})

it('puts pictures into the mail where nobody could load them from here', async () => {
  const files = ann.client.storage.from('heraldo-assets')
  const path = `${workspaceId}/logos/a.png`
  // Uploads are kept in a folder made for this test, which is removed at its end.
  backend.context.folder = await mkdtemp(join(tmpdir(), 'pictures-'))
  const png = new Blob(['a picture'], { type: 'image/png' })
  expect((await files.upload(path, png, { contentType: 'image/png' })).error).toBeNull()
  // Chosen when the backend had another port.
  const url = files
    .getPublicUrl(path)
    .data.publicUrl.replace(/^[^/]+\/\/[^/]+/, 'http://127.0.0.1:4')
  const id = await campaign('Picture', {
    content: { blocks: [{ type: 'image', content: { url, alt: 'Logo' } }] },
  })
  // Local calls are forbidden just while the letter is ordered, so the picture can't be had by
  // calling its address, and are allowed again before the work is done.
  settings.ALLOW_LOCAL_CALLS = ''
  const { data, error } = await ann.client.functions.invoke('heraldo-mail', {
    body: { test_campaign_id: id },
  })
  settings.ALLOW_LOCAL_CALLS = 'true'
  expect([error, data.to]).toEqual([null, ann.email])
  await run()
  const letter = server.lettersTo(ann.email).at(-1)!
  expect(letter).toContain('cid:picture-1@newsletter')
  // The nine bytes of the picture make twelve characters in base64, too short to be wrapped, so
  // they can be looked for in one piece.
  expect(letter).toContain(btoa('a picture'))

  // In its place, another one would change what was approved, or what readers have already.
  const other = new Blob(['another'], { type: 'image/png' })
  const replace = (upsert: boolean) =>
    ben.client.storage.from('heraldo-assets').upload(path, other, { upsert })
  expect((await replace(true)).error).toBeTruthy()
  await sql('update public.heraldo_campaigns set sent_at = now() where id = $1', [id])
  // Removing gives an empty list and no error while a campaign that went out shows the picture.
  // Without the sending date, the same call removes it.
  expect((await files.remove([path])).data).toEqual([])
  await sql('update public.heraldo_campaigns set sent_at = null where id = $1', [id])
  expect((await files.remove([path])).data).toHaveLength(1)
  // The place is empty by now, so this refusal isn't about overwriting: the address can't be given
  // to another picture either.
  expect((await replace(false)).error).toBeTruthy()
  await rm(backend.context.folder, { recursive: true })
})
