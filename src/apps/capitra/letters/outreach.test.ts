/*
 * Drives letters, sequences, automations and the investor room end to end, against a test backend,
 * a mail server that catches what goes out and a mailbox that takes in answers. One workspace, one
 * round and two investors are made once and shared by the tests. They build on each other: the
 * first expects no letters yet, and the morning test needs the rules that the test before it has
 * put in place. Work that waits for its time is moved on by calling the run helper, so a test
 * acts, runs the due work and then looks at tables or caught mail.
 */
import { afterAll, beforeAll, expect, it } from 'vitest'
import {
  openTestBackend,
  type TestBackend,
  type TestUser,
} from '../../../../tests/ground/backend.ts'
import { openMailboxServer } from '../../../../tests/ground/mailboxServer.ts'
import { openMailServer } from '../../../../tests/ground/mailServer.ts'
import { automationKinds, sequenceKinds } from '../automations/ruleKinds.ts'

/**
 * These are filled once in beforeAll and then shared, so what one test writes is still there for
 * the next.
 */
let backend: TestBackend
let server: Awaited<ReturnType<typeof openMailServer>>
let mailbox: Awaited<ReturnType<typeof openMailboxServer>>
let ann: TestUser
let ben: TestUser
let vic: TestUser
/**
 * Ann makes the workspace and signs in for most steps; Ben is an editor and Vic a viewer in it,
 * which the checks on rights rely on.
 */
let workspace_id: string
let round_id: string
let zoe: string
let max: string

beforeAll(async () => {
  // Both servers have to be open before the backend, because their settings are spread into its
  // own.
  server = await openMailServer()
  mailbox = await openMailboxServer()
  backend = await openTestBackend({
    ...server.settings,
    ...mailbox.settings,
    ALLOW_LOCAL_CALLS: 'true',
    MAIL_FROM: 'Post <post@here.example>',
    PAGE_URL: 'https://suite.example',
    STORAGE_URL: 'https://files.example/hub',
    STORAGE_KEY_ID: 'key',
    STORAGE_SECRET: 'secret',
  })
  ann = await backend.user('ann')
  ben = await backend.user('ben')
  vic = await backend.user('vic')
  workspace_id = await backend.workspace(ann, [
    [ben, 'editor'],
    [vic, 'viewer'],
  ])
  // The company given here is what fills {{company}} later: "About {{company}}" arrives as "About
  // Halden".
  const round = { name: 'Seed', details: { company: 'Halden', tagline: 'robots that prune' } }
  round_id = (
    await ann.client
      .rpc('begin_capitra_round', { p_workspace_id: workspace_id, p_round: round })
      .throwOnError()
  ).data!
  // Adds an investor with Ann's rights and gives back the id.
  const add = async (name: string, email: string) =>
    (
      await ann.client
        .from('capitra_investors')
        .insert({ workspace_id, round_id, name, email })
        .select('id')
        .single()
        .throwOnError()
    ).data.id
  zoe = await add('Zoe Day', 'zoe@x.example')
  max = await add('Max Hill', 'max@x.example')
})
afterAll(async () => {
  await backend.close()
  await server.close()
  await mailbox.close()
})

/**
 * Lets time pass by moving due dates back instead of waiting. Calls add up: run(1) and then run(5)
 * put what still waits six days further on, while run() moves nothing and only does what is due
 * already.
 */
async function run(days = 0) {
  await backend.context.engine.asOwner((db) =>
    db.exec(`
      update public.rule_runs set due_at = due_at - interval '${days} days';
      update public.due_work set due_at = due_at - interval '${days} days' where status = 'waiting';`),
  )
  // One pass may leave work for the next, so there are three, and each has to come back without an
  // error.
  for (const _ of [1, 2, 3]) {
    expect((await backend.service.functions.invoke('run-due-work')).error).toBeNull()
  }
}
/**
 * What a test passes in `more` is spread last and so replaces the defaults, such as the text or
 * the investors. A refusal comes back as `error` and isn't thrown, so the caller has to look at
 * it.
 */
const write = (user: TestUser, more: object) =>
  user.client.functions.invoke('capitra-letter', {
    body: {
      workspaceId: workspace_id,
      investorIds: [zoe],
      subject: 'About {{company}}',
      text: 'Hi {{name}}',
      ...more,
    },
  })
/**
 * Oldest first, so that slice(before) gives the letters added since a count and at(-1) the newest
 * one.
 */
const letters = async () =>
  (await ann.client.from('capitra_letters').select().order('created_at').throwOnError()).data
const investor = async (id: string) =>
  (await ann.client.from('capitra_investors').select().eq('id', id).single().throwOnError()).data
/** Somebody answers the newest letter that they got, or their holiday message does. */
const answer = (email: string, text: string, more = '') => {
  // The answer is tied to a letter by the part of its Message-ID before the @, so the address must
  // have got a letter first. Further headers in `more` have to end with their own line break: the
  // \n after them makes the blank line that parts headers from text.
  const mark = /Message-ID:\s*<([^@]+)@/i.exec(server.lettersTo(email).at(-1) ?? '')?.[1]
  mailbox.receive(
    `From: ${email}\nSubject: Re: Hello\nIn-Reply-To: <${mark}@here.example>\n${more}\n${text}\n`,
  )
}

it('writes in its author’s name, and sends nothing half filled in', async () => {
  // A viewer may not write, and a text with a gap still in square brackets is refused even for
  // Ann. The empty list afterwards shows that neither attempt left a letter behind.
  expect((await write(vic, {})).error).toBeTruthy()
  expect((await write(ann, { text: 'We [your newest milestone]' })).error).toBeTruthy()
  expect(await letters()).toEqual([])
  expect((await write(ann, {})).error).toBeNull()
  await run()
  const [letter = ''] = server.lettersTo('zoe@x.example')
  // Only the name is the author's; the address stays the one from MAIL_FROM. In the subject, the
  // \r holds the end of the header line, so nothing may follow the company's name.
  expect(letter).toMatch(/^From: ann <post@here\.example>/m)
  expect(letter).toMatch(/^Subject: About Halden\r/m)
  // Writing to an investor also moves their stage on and sets the day of last contact, here
  // compared as a UTC date.
  expect(await investor(zoe)).toMatchObject({
    stage: 'outreach_sent',
    last_contact_date: new Date().toISOString().slice(0, 10),
  })
})

it('sends an update to those who can be written to, and names the others', async () => {
  // This investor has no email, which is what puts them among those left out.
  const { data: gone } = await ann.client
    .from('capitra_investors')
    .insert({ workspace_id, round_id, name: 'No Address' })
    .select('id')
    .single()
    .throwOnError()
  const sent = await write(ann, { investorIds: [zoe, max, gone.id], isUpdate: true })
  // Three were asked for: Zoe and Max count as sent, and the third comes back by name instead of
  // failing the whole update.
  expect(sent.data).toEqual({ sent: 2, leftOut: ['No Address'] })
  const { data: updates } = await ann.client.from('capitra_updates').select().throwOnError()
  // The update keeps its subject as a template, with the placeholder unfilled, and the letters
  // point back to it through update_id.
  expect(updates).toMatchObject([{ subject: 'About {{company}}' }])
  expect((await letters()).filter(({ update_id }) => update_id === updates[0]!.id)).toHaveLength(2)
})

it('ends a sequence for whoever answers, and goes on for the others', async () => {
  // The first ready-made sequence is stored as a rule of its own, so its steps are tested as they
  // are offered.
  const [sample] = sequenceKinds.samples!
  const { data: rule } = await ann.client
    .from('rules')
    .insert({
      workspace_id,
      app: 'capitra/sequences',
      name: sample!.name!,
      event: 'begun',
      event_settings: {},
      filter: { logic: 'and', conditions: [] },
      steps: sample!.steps!,
      is_active: true,
    } as never)
    .select('id')
    .single()
    .throwOnError()
  const enroll = (user: TestUser) =>
    user.client.rpc('capitra_enroll', { p_rule_id: rule.id, p_investors: [zoe, max] })
  // A refusal may come without data, which counts as nobody enrolled.
  expect((await enroll(vic)).data ?? 0).toBe(0)
  // Nobody writes in a colleague's name, and whoever has no address doesn't stop the others.
  const { data: found } = await ann.client
    .from('capitra_investors')
    .insert([
      { workspace_id, round_id, name: 'Lea Moor', email: 'lea@x.example' },
      { workspace_id, round_id, name: 'Silent Partner' },
    ])
    .select('id')
    .throwOnError()
  const p_investors = found.map(({ id }) => id)
  const byBen = { p_rule_id: rule.id, p_investors }
  // Of the two investors only Lea has an address, so the count is 1 and the one letter goes out in
  // Ben's name.
  expect((await ben.client.rpc('capitra_enroll', byBen).throwOnError()).data).toBe(1)
  await run()
  expect(server.lettersTo('lea@x.example')).toEqual([expect.stringMatching(/^From: ben </m)])
  // Both are removed again, so that the counts below are about Zoe and Max alone.
  await ann.client.from('capitra_investors').delete().in('id', p_investors).throwOnError()
  expect((await enroll(ann)).data).toBe(2)
  // Enrolling the same two again adds nobody, as both are already in the sequence.
  expect((await enroll(ann)).data).toBe(0)
  const before = (await letters()).length
  await run()
  const first = (await letters()).slice(before)
  expect(first.map(({ subject }) => subject)).toEqual(['Halden', 'Halden'])
  // Zoe writes herself, while Max's mailbox answers by machine, marked by the Auto-Submitted
  // header. Only the first counts as an answer.
  answer('zoe@x.example', 'Let us talk.')
  answer('max@x.example', 'I am away.', 'Auto-Submitted: auto-replied\n')
  await run(1)
  await run(5)
  // Skips the two opening letters. In the six days that pass, only Max gets the follow-up.
  expect((await letters()).slice(before + 2)).toMatchObject([
    { investor_id: max, subject: 'Re: Halden' },
  ])
  const { data: log } = await ann.client
    .from('capitra_activities')
    .select('title, summary')
    .eq('type', 'email_received')
    .throwOnError()
  // Max's automatic reply isn't in the log either.
  expect(log).toEqual([{ title: 'Answered: Halden', summary: 'Let us talk.' }])

  // Nobody changes what another wrote, or got as an answer.
  const activities = ann.client.from('capitra_activities')
  // A query is sent only when it is awaited, so both can be built first and then tried in turn.
  // 42501 is what Postgres reports when a right is missing.
  for (const forging of [activities.update({ summary: 'Yes, 5 million.' }), activities.delete()]) {
    expect((await forging.eq('type', 'email_received')).error).toMatchObject({ code: '42501' })
  }
  // An answer that came to another mailbox is written down by hand.
  const active = async () =>
    (
      await ann.client
        .from('rule_runs')
        .select('record_id')
        .eq('rule_id', rule.id)
        .eq('status', 'active')
        .throwOnError()
    ).data
  // Zoe's run has ended with her answer, and Max's goes on in spite of his holiday message. The
  // activity written by hand below then ends his as well.
  expect(await active()).toEqual([{ record_id: max }])
  const answered = { workspace_id, round_id, investor_id: max, title: 'Yes', date: '2027-01-01' }
  await activities.insert({ ...answered, type: 'email_received' }).throwOnError()
  expect(await active()).toEqual([])
})

it('does what its ready-made automations say', async () => {
  // A sample may leave out its settings or filter; an empty object and a filter without conditions
  // stand in for them.
  const rules = automationKinds.samples!.map(({ name, event, eventSettings, filter, steps }) => ({
    workspace_id,
    app: 'capitra',
    name,
    event,
    event_settings: eventSettings ?? {},
    filter: filter ?? { logic: 'and', conditions: [] },
    steps,
    is_active: true,
  }))
  await ann.client
    .from('rules')
    .insert(rules as never)
    .throwOnError()
  const change = (values: object) =>
    ann.client.from('capitra_investors').update(values).eq('id', max).throwOnError()
  // The rules have to be active before these changes, since the changes are what sets them off.
  // Each is an update of its own, so that no step is skipped.
  await change({ stage: 'first_meeting' })
  await change({ stage: 'due_diligence' })
  await change({ committed_amount: 50_000 })
  await run()
  // Three days ahead, counted in milliseconds: 86,400,000 make one day.
  const soon = new Date(Date.now() + 3 * 86_400_000).toISOString().slice(0, 10)
  expect((await investor(max)).next_follow_up_date).toBe(soon)
  // The link in the letter starts with the PAGE_URL set in beforeAll and ends in a token of 64 hex
  // digits.
  expect((await letters()).at(-1)!.body).toMatch(/https:\/\/suite\.example\/room\/[0-9a-f]{64}/)
  const { data: tasks } = await ann.client
    .from('capitra_entries')
    .select('data')
    .eq('kind', 'task')
    .throwOnError()
  expect(tasks).toMatchObject([{ data: { title: 'Send Max the wire details', round_id } }])
  const { data: failed } = await ann.client.from('rules').select('name, problem').throwOnError()
  // Reads all the rules that Ann can see, the sequence from the test before included, and none may
  // have a problem noted.
  expect(failed.filter(({ problem }) => problem)).toEqual([])
})

it('writes each morning what is due, and looks at the rules that wait for a day', async () => {
  // The sample is picked by its place in the list, so the next line makes sure that it is still
  // the one that waits ten days. The date below has to match that number.
  const [, , quiet] = automationKinds.samples!
  expect(quiet).toMatchObject({ event: 'days_since_contact', eventSettings: { days_after: 10 } })
  const tenDaysAgo = new Date(Date.now() - 10 * 86_400_000).toISOString().slice(0, 10)
  const { data: pia } = await ann.client
    .from('capitra_investors')
    .insert({
      workspace_id,
      round_id,
      name: 'Pia Still',
      warmth: 'hot',
      last_contact_date: tenDaysAgo,
      next_follow_up_date: tenDaysAgo,
    })
    .select('id')
    .single()
    .throwOnError()
  // The next morning has come, a day after the last.
  await backend.context.engine.asOwner((db) =>
    db.exec(`
      delete from public.due_work where kind = 'capitra-morning';
      insert into public.due_work (kind, payload)
      values ('capitra-morning', jsonb_build_object('workspace_id', '${workspace_id}', 'since', current_date - 1));`),
  )
  await run()
  // Pia is named because her follow-up date has passed; the letter goes to Ann, not to the
  // investor.
  expect(server.lettersTo(ann.email).at(-1)).toMatch(/Write to them today:\s+Pia Still/)
  const { data: runs } = await ann.client
    .from('rule_runs')
    .select('status')
    .eq('record_id', pia.id)
    .throwOnError()
  // Exactly one run for Pia, and finished: the rule was put in place by the test before.
  expect(runs).toEqual([{ status: 'completed' }])
})

it('opens to each investor what is meant for them, and nothing once their link has ended', async () => {
  // A document is open to every investor of the round unless `more` narrows it, as the next ones
  // do: one for Max alone, one on request and one watermarked.
  const document = async (name: string, more: object = {}) =>
    (
      await ann.client
        .from('capitra_documents')
        .insert({
          workspace_id,
          round_id,
          name,
          file_name: `${name}.pdf`,
          file_key: `${round_id}/${crypto.randomUUID()}.pdf`,
          ...more,
        })
        .select('id')
        .single()
        .throwOnError()
    ).data.id
  const deck = await document('Deck')
  const secret = await document('Only for Max', {
    access_level: 'specific',
    allowed_investor_ids: [max],
  })
  const table = await document('Cap table', { access: 'request' })
  await document('Model', { access: 'watermarked' })
  // The token is asked for through its own function, because the column can't be read even by
  // those who see the link.
  const linkOf = async ({ client }: TestUser, of: string) => {
    const { data } = await client
      .from('capitra_room_links')
      .insert({ workspace_id: of, round_id, investor_id: zoe })
      .select('id')
      .single()
      .throwOnError()
    const { data: token } = await client.rpc('capitra_room_token', { p_link_id: data.id })
    return { id: data.id, token }
  }
  // The helpers below read link.token at each call, so writing a new link into this object later
  // switches them over to it.
  const link = await linkOf(ann, workspace_id)
  // Nobody who only looks on reads in an investor's name.
  const viewer = await backend.user('viewer')
  await backend.service
    .from('workspace_members')
    .insert({ workspace_id, user_id: viewer.id, role: 'viewer' })
    .throwOnError()
  const seen = viewer.client.from('capitra_room_links')
  expect((await seen.select('id')).data).toContainEqual({ id: link.id })
  expect((await seen.select('token')).error?.code).toBe('42501')
  const wish = { p_link_id: link.id }
  expect((await viewer.client.rpc('capitra_room_token', wish)).data).toBeNull()

  // Requests go straight to the app's handler, without a network; the address only makes them
  // complete.
  const call = (init: RequestInit, query = '') =>
    backend.app.fetch(new Request(`http://backend.test/functions/v1/capitra-room${query}`, init))
  const post = async (more: object = {}) => {
    const response = await call({
      method: 'POST',
      headers: { 'content-type': 'application/json' },
      body: JSON.stringify({ token: link.token, ...more }),
    })
    return { status: response.status, body: await response.json() }
  }
  const open = (id: string) => call({ redirect: 'manual' }, `?token=${link.token}&document=${id}`)

  const room = await post()
  // The document for Max isn't even listed, as the link is Zoe's. Names are sorted because their
  // order isn't what is tested.
  expect(room.body.documents.map(({ name }: { name: string }) => name).sort()).toEqual([
    'Cap table',
    'Deck',
    'Model',
  ])
  expect((await open(deck)).status).toBe(302)
  // What Zoe may not open answers 404, whether it is meant for Max or still waits for a yes.
  expect((await open(secret)).status).toBe(404)
  expect((await open(table)).status).toBe(404)
  await post({ ask: table })
  // Asking for a document she can't see leaves no request, so the one for the cap table is alone
  // in the list.
  await post({ ask: secret })
  const { data: asked } = await ann.client.from('capitra_room_requests').select().throwOnError()
  expect(asked).toMatchObject([{ document_id: table, investor_id: zoe, status: 'pending' }])
  await ann.client
    .from('capitra_room_requests')
    .update({ status: 'granted' })
    .eq('id', asked[0]!.id)
    .throwOnError()
  expect((await open(table)).status).toBe(302)

  const { data: visits } = await ann.client
    .from('capitra_room_visits')
    .select('document_id, investor_id')
    .throwOnError()
  // One for the deck and one for the cap table; refused attempts and looking at the list aren't
  // counted.
  expect(visits).toHaveLength(2)
  // A new version is read anew, a moment later too.
  const newer = { file_key: `${round_id}/${crypto.randomUUID()}.pdf` }
  await ann.client.from('capitra_documents').update(newer).eq('id', deck).throwOnError()
  // The two letters only make the loop go round twice. Both openings fall on version 2 and leave a
  // single visit for it, beside the earlier one for version 1.
  for (const _ of 'ab') await open(deck)
  const read = ann.client.from('capitra_room_visits').select('version').eq('document_id', deck)
  expect((await read.order('version')).data).toEqual([{ version: 1 }, { version: 2 }])

  await ann.client
    .from('capitra_room_links')
    .update({ is_active: false })
    .eq('id', link.id)
    .throwOnError()
  expect((await post()).status).toBe(404)
  expect((await open(deck)).status).toBe(404)
  // Whoever opens a dead link in a browser tab gets a sentence to read.
  const inTab = { headers: { accept: 'text/html,*/*' } }
  expect(await (await call(inTab, `?token=${link.token}&document=${deck}`)).text()).toBe(
    'This link doesn’t work. Ask whoever sent it for a new one.',
  )
  // What has ended stays so, and nobody chooses an address.
  const again = await ann.client
    .from('capitra_room_links')
    .update({ is_active: true })
    .eq('id', link.id)
    .select('id')
  // The update touches no row, so nothing comes back; an error without data would count the same.
  expect(again.data ?? []).toEqual([])
  // Whoever is deleted reads no more, and a link to another workspace's investor opens nothing and tells nobody.
  Object.assign(link, await linkOf(ann, workspace_id))
  expect((await open(deck)).status).toBe(302)
  const hide = (deleted_at: string | null) =>
    ann.client.from('capitra_investors').update({ deleted_at }).eq('id', zoe).throwOnError()
  await hide(new Date().toISOString())
  // Here the room answers 410, other than the 404 for a link that was switched off, while the
  // document stays at 404.
  expect([(await post()).status, (await open(deck)).status]).toEqual([410, 404])
  // Zoe has to be back first, or the 410 below could come from her deletion instead of the foreign
  // workspace.
  await hide(null)
  // Vic may make links in a workspace of his own, but this one points to Ann's round and investor.
  Object.assign(link, await linkOf(vic, await backend.workspace(vic)))
  expect((await post()).status).toBe(410)
})
