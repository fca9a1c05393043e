/*
 * Plays through the daily life of a practice against a test backend: opening matters, finding
 * conflicts, reminding of dates, writing to clients and opponents, and reading the log. Four users
 * stand for the roles: ann owns the workspace, ben edits, vic only views and eve is outside. All
 * tests share one backend, one workspace and a fixed clock, so matters add up from test to test
 * and a test that moves the clock sets it back if later ones need it. Background work doesn't
 * count as done until `doWork` has run, and sent mail is read from a temporary folder.
 */
import { globSync, readFileSync } from 'node:fs'
import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, it, vi } from 'vitest'
import {
  openTestBackend,
  type TestBackend,
  type TestUser,
} from '../../../../tests/ground/backend.ts'
import { readAct } from '../audit/legalActs.ts'
import { listActivity } from '../dashboard/listActivity.ts'

/**
 * Dates below are worked out from this moment, among them the matter number, the reminders and the
 * deadline that a rule sets.
 */
const start = Date.parse('2027-03-01T09:00:00Z')
let backend: TestBackend
let folder: string
let ann: TestUser
let ben: TestUser
let vic: TestUser
let eve: TestUser
let workspace_id: string

beforeAll(async () => {
  // Only `Date` is replaced. Real timers go on running, which `vi.waitFor` and the backend's own
  // waiting need.
  vi.useFakeTimers({ toFake: ['Date'], now: start })
  backend = await openTestBackend({ PAGE_URL: 'https://suite.example.com' })
  folder = await mkdtemp(join(tmpdir(), 'practice-'))
  // Mail lands below this folder, where `mails` looks for it.
  backend.context.folder = folder
  ;[ann, ben, vic, eve] = (await Promise.all(['ann', 'ben', 'vic', 'eve'].map(backend.user))) as [
    TestUser,
    TestUser,
    TestUser,
    TestUser,
  ]
  // eve gets no role here, so she stands for a user from outside the workspace.
  workspace_id = await backend.workspace(ann, [
    [ben, 'editor'],
    [vic, 'viewer'],
  ])
})
afterAll(async () => {
  vi.useRealTimers()
  await backend.close()
  await rm(folder, { recursive: true })
})

/**
 * Throws the database's error as it is, so that a caller can check its code. `more` is spread last
 * and can therefore replace the workspace too, as the test about samples does.
 */
async function openMatter(title: string, parties: object[], more: object = {}, by = ann) {
  const p_matter = { workspace_id, title, ...more }
  const opened = await by.client.rpc('juriva_open_matter', {
    p_matter,
    p_parties: parties as never,
  })
  if (opened.error) throw opened.error
  return opened.data
}
/**
 * Several rounds, so that work which one round leaves behind, such as a mail for something just
 * found, can be taken up by the next.
 */
const doWork = async () => {
  for (let round = 0; round < 3; round++) await backend.service.functions.invoke('run-due-work')
}
/**
 * Finds the mails by their `.eml` files but reads the HTML beside each. They come in the order of
 * their file names.
 */
const mails = () =>
  globSync(join(folder, 'mail/*.eml'))
    .sort()
    .map((file) => readFileSync(file.replace('.eml', '.html'), 'utf8'))

it('numbers matters, names their client, and shows nothing of them to viewers', async () => {
  const parties = [
    { name: 'Borealis GmbH', role: 'opposing' },
    { name: ' Amara Okafor ', role: 'client', email: 'Amara@Example.com' },
  ]
  const matter = await openMatter('Lease of the mill', parties)
  // The number holds the year and month of the fixed clock, 2703 for March 2027, and a count that
  // is 1 only while this is the workspace's first matter; a matter opened in an earlier test would
  // change it. The client is found by role and not by place in the list, and their name is
  // trimmed.
  expect(matter).toMatchObject({ matter_number: 'M2703-0001', client: 'Amara Okafor' })

  const row = { workspace_id, matter_id: matter.id, title: 'Brief on the mill' }
  const paper = await ann.client.from('juriva_documents').insert(row).select().single()
  const words = { type: 'text', text: 'The wheel turned at night' }
  const p_content = { type: 'doc', content: [{ type: 'paragraph', content: [words] }] }
  // Gives the paper a text, which is a record in another table, so that access to it can be
  // checked apart from access to the paper.
  const text = { p_table: 'juriva_documents', p_record_id: paper.data!.id, p_content }
  const textId = (await ann.client.rpc('open_record_text', text)).data
  expect(textId).toBeTruthy()

  // Asks six sources as one user: four tables, the text and the search. A refusal and an empty
  // answer both count as none.
  const seenBy = async ({ client }: TestUser) => {
    const tables = ['juriva_matters', 'juriva_parties', 'juriva_documents', 'history'] as const
    const rows = await Promise.all(tables.map((table) => client.from(table).select('id')))
    const texts = await client.from('scrivana_documents').select('id').eq('id', textId!)
    const found = await client.rpc('juriva_find', {
      p_workspace_id: workspace_id,
      p_words: ['mill'],
    })
    return [...rows, texts, found].map(({ data }) => (data?.length ? 'some' : 'none'))
  }
  // A set with a single member means that all six sources agree, so one leak to vic or eve would
  // already fail.
  expect(new Set(await seenBy(ben))).toEqual(new Set(['some']))
  expect(new Set(await seenBy(vic))).toEqual(new Set(['none']))
  expect(new Set(await seenBy(eve))).toEqual(new Set(['none']))
  // 42501 is PostgreSQL's code for insufficient privilege: a viewer can't open matters either.
  await expect(openMatter('Mine', [], {}, vic)).rejects.toMatchObject({ code: '42501' })
})

it('finds a former client under another spelling, and keeps who decided about it', async () => {
  const former = await openMatter('Old case', [{ name: 'Jürgen Søndergaard', role: 'client' }])
  await ann.client.from('juriva_matters').update({ status: 'closed' }).eq('id', former.id)
  const parties = [
    { name: 'Umbra Ltd', role: 'client' },
    { name: 'Juergen Sondergard', role: 'opposing' },
    { name: 'Somebody Else', role: 'opposing' },
  ]
  // Asks about parties that are not yet saved in any matter. The answer points to them by index,
  // so party 1 is Juergen Sondergard, found through the closed matter of Jürgen Søndergaard.
  const asked = await ben.client.functions.invoke('juriva-check-conflicts', {
    body: { workspaceId: workspace_id, parties },
  })
  expect(asked.data.found).toMatchObject([{ party: 1, matter: { id: former.id } }])
  const refused = await vic.client.functions.invoke('juriva-check-conflicts', {
    body: { workspaceId: workspace_id, parties },
  })
  expect(refused.error.context.status).toBe(403)

  vi.setSystemTime(start + 60_000)
  // Opened by ben, who is therefore the one expected to get the single notice about the conflict.
  const matter = await openMatter('New case', parties, {}, ben)
  await doWork()
  const conflicts = () => ben.client.from('juriva_conflicts').select().eq('matter_id', matter.id)
  const [conflict] = (await conflicts()).data!
  expect(conflict).toMatchObject({ severity: 'potential', other_matter_id: former.id })
  const notices = await ben.client.from('notices').select('title').eq('event', 'found')
  expect(notices.data).toHaveLength(1)

  const { id } = conflict!
  // Nobody may write a decision straight into the row, least of all in a colleague's name. It goes
  // through `juriva_settle_conflict`, which records the caller as the one who waived.
  const forged = { resolved_by: ann.id, severity: 'clear' }
  const change = await ben.client.from('juriva_conflicts').update(forged).eq('id', id)
  expect(change.error?.code).toBe('42501')
  const waiver = { reason: 'Other field of law', granted_by: 'J. Søndergaard' }
  const waived = await ben.client.rpc('juriva_settle_conflict', { p_id: id, p_waiver: waiver })
  expect(waived.data).toMatchObject({ waived_by: ben.id, waiver_granted_by: 'J. Søndergaard' })
  // Looked for again, it neither comes twice nor loses the waiver; nor does it go with the matter.
  await ben.client.from('juriva_parties').update({ company: 'Own' }).eq('matter_id', matter.id)
  await doWork()
  expect((await conflicts()).data).toMatchObject([{ id, waived_by: ben.id }])
  // What was decided about one person says nothing about whoever stands there under another name.
  const rename = (name: string) =>
    ben.client.from('juriva_parties').update({ name }).eq('id', conflict!.party_id!)
  await rename('Jürgen Søndergaard')
  await doWork()
  // Under the new name there are two rows: the old one with its waiver, and a new one that nobody
  // has decided about.
  expect((await conflicts()).data!.map(({ waived_at }) => Boolean(waived_at)).sort()).toEqual([
    false,
    true,
  ])
  await rename('Juergen Sondergard')
  await doWork()
  // With the old name back, the open row is gone and the waived one is left, under the same id.
  expect((await conflicts()).data).toMatchObject([{ id, waived_by: ben.id }])
  await ann.client.from('juriva_matters').delete().eq('id', matter.id)
  const kept = await ben.client.from('juriva_conflicts').select('waived_by').eq('id', id)
  expect(kept.data).toEqual([{ waived_by: ben.id }])
})

it('shows no samples again to whoever deleted their last matter', async () => {
  // A workspace of its own, since the shared one has matters from the tests before.
  const own = await backend.workspace(ann, [])
  const hasBegun = async () =>
    (await ann.client.rpc('juriva_has_begun', { p_workspace_id: own }).throwOnError()).data
  expect(await hasBegun()).toBe(false)
  const matter = await openMatter('Only one', [], { workspace_id: own })
  await ann.client.from('juriva_matters').delete().eq('id', matter.id).throwOnError()
  // Having begun doesn't hang on a matter being there now: it stays true when the only one is
  // deleted.
  expect(await hasBegun()).toBe(true)
})

it('follows a conflict when the name of the other party is corrected', async () => {
  const old = await openMatter('Mill', [{ name: 'Harbour Mills', role: 'client' }])
  await doWork()
  vi.setSystemTime(start + 120_000)
  const parties = [{ name: 'Harbour Mills', role: 'opposing' }]
  const { id } = await openMatter('Dock', parties)
  await doWork()
  // Reads the conflicts of the later matter, Dock, though every change below is made to the
  // earlier one, Mill.
  const open = async () => {
    const found = ann.client.from('juriva_conflicts').select('id, entity_b').eq('matter_id', id)
    return (await found.throwOnError()).data
  }
  const [first] = await open()
  // What weighs more is said again: a former client who comes back.
  const turn = async (status: string) => {
    // The row is looked up by the id it had at first, so this also shows that the severity changes
    // in place. While Mill is closed its client is a former one, which makes the conflict only
    // potential; once it is active again, it is a full conflict.
    await ben.client.from('juriva_matters').update({ status }).eq('id', old.id).throwOnError()
    await doWork()
    const found = await ann.client.from('juriva_conflicts').select('severity').eq('id', first!.id)
    return found.data![0]?.severity
  }
  // The elements of an array are evaluated from left to right, each awaited before the next, so
  // the matter is closed first and reopened after.
  expect([await turn('closed'), await turn('active')]).toEqual(['potential', 'conflict'])
  const rename = async (name: string) => {
    await ben.client.from('juriva_parties').update({ name }).eq('matter_id', old.id).throwOnError()
    await doWork()
  }
  await rename('Harbor Mills')
  // A corrected spelling that still matches keeps the row and its id and only updates the name. A
  // wholly different name removes the row, as nobody had decided about it.
  expect(await open()).toEqual([{ id: first!.id, entity_b: 'Harbor Mills' }])
  await rename('Weber Bakery')
  expect(await open()).toEqual([])
  // Later tests expect the clock to stand at `start`.
  vi.setSystemTime(start)
})

it('reminds by the clock at the court, and calls nothing late that is due today', async () => {
  const matter = await openMatter('Hearing', [{ name: 'Cy Tan', role: 'client' }])
  const event = {
    workspace_id,
    matter_id: matter.id,
    event_type: 'hearing',
    title: 'First hearing',
    starts_on: '2027-03-03',
    start_time: '09:30',
    zone: 'America/New_York',
  }
  const added = await ann.client.from('juriva_events').insert(event).select().single()
  // On 3 March New York is five hours behind UTC, so 09:30 there is 14:30 UTC. The reminder at
  // 12:00 UTC is 07:00 at the court, on the day before.
  expect(added.data).toMatchObject({
    due_at: '2027-03-03T14:30:00+00:00',
    remind_at: '2027-03-02T12:00:00+00:00',
  })
  // Due on the very day the clock shows and without a time, so it mustn't count as late before the
  // day is over.
  await ann.client
    .from('juriva_events')
    .insert({
      ...event,
      event_type: 'deadline',
      title: 'Answer',
      starts_on: '2027-03-01',
      start_time: null,
    })
    .throwOnError()
  const late = async () =>
    (await ann.client.rpc('juriva_waiting', { p_workspace_id: workspace_id })).data
  expect(await late()).toMatchObject({ late: 0 })

  // Lists the titles of ann's reminders in the order they were made.
  const told = async () => {
    const { data } = await ann.client
      .from('notices')
      .select('title')
      .eq('event', 'due')
      .order('created_at')
    return data!.map(({ title }) => title)
  }
  vi.setSystemTime('2027-03-02T11:59:00Z')
  await doWork()
  // Counted one minute before the reminder is due. Whatever lies beyond that count a minute after
  // it must have come from `remind_at` being passed.
  const before = (await told()).length
  vi.setSystemTime('2027-03-02T12:01:00Z')
  await doWork()
  expect((await told()).slice(before)).toEqual(['“First hearing” is on 3 March 2027 at 09:30'])
  // The answer due on 1 March is late by now; the hearing is still a day ahead.
  expect(await late()).toMatchObject({ late: 1 })

  // Whoever was responsible for a date and no longer sees matters can't be who hears of it.
  const date = { ...event, title: 'Second hearing', starts_on: '2027-03-05', owner_id: vic.id }
  await ann.client.from('juriva_events').insert(date).throwOnError()
  vi.setSystemTime('2027-03-04T12:01:00Z')
  await doWork()
  expect(await told()).toContain('“Second hearing” is on 5 March 2027 at 09:30')

  // Closing a matter settles what was still open in it, but not what is entered for its end.
  const matter_id = event.matter_id
  await ann.client
    .from('juriva_events')
    .insert({ ...event, title: 'Third hearing', starts_on: '2027-03-12' })
    .throwOnError()
  // Third hearing goes in before the matter is closed and Last bill after it. Both are for 12
  // March at the same hour, so only that order can explain why one is reminded of and the other
  // isn't.
  vi.setSystemTime('2027-03-06T12:01:00Z')
  await ann.client
    .from('juriva_matters')
    .update({ status: 'closed' })
    .eq('id', matter_id)
    .throwOnError()
  await ann.client
    .from('juriva_events')
    .insert({ ...event, title: 'Last bill', starts_on: '2027-03-12' })
    .throwOnError()
  vi.setSystemTime('2027-03-11T12:01:00Z')
  await doWork()
  expect((await told()).join()).toContain('“Last bill” is on 12 March 2027')
  expect((await told()).join()).not.toContain('Third hearing')
  // Nor do they wait anywhere any more: in the menu, at a glance, in the list, or on the client's page.
  expect(await late()).toMatchObject({ late: 0 })
  // Seven dates would be allowed, but an array must match in length too, so Last bill has to be
  // the only one.
  const coming = { p_workspace_id: workspace_id, p_limit: 7 }
  const next = await ann.client.rpc('juriva_coming_dates', coming)
  expect(next.data).toMatchObject([{ title: 'Last bill' }])
  const states = await ann.client.rpc('juriva_matter_states', { p_ids: [matter_id] })
  expect(states.data).toMatchObject([{ late: 0, next_title: 'Last bill' }])
  await ann.client.from('juriva_matters').update({ status: 'active' }).eq('id', matter_id)
  // Reopened, the matter's old dates count again. On 11 March three have passed: Answer on the
  // 1st, First hearing on the 3rd and Second hearing on the 5th. Third hearing and Last bill are
  // on the 12th.
  expect(await late()).toMatchObject({ late: 3 })
  vi.setSystemTime(start)
})

it('shows a client their own matter and what was written to them, and nothing else', async () => {
  // The description is for the practice, the summary for the client. The client's page shows the
  // summary under the name `description`, so the two are easily mixed up.
  const own = await openMatter('Will of Cy', [{ name: 'Cy Tan', role: 'client' }], {
    description: 'Weak case',
    client_summary: 'We write your will.',
    responsible_id: ann.id,
  })
  const other = await openMatter('Secret merger', [{ name: 'Umbra Ltd', role: 'client' }])
  // Hands back the whole answer instead of throwing, since one of the calls below has to fail.
  const write = (p_thread: object, p_body: string) =>
    ben.client.rpc('juriva_open_thread', {
      p_thread: { workspace_id, ...p_thread } as never,
      p_body,
    })
  const email = 'cy@example.com'
  const asked = { matter_id: own.id, channel: 'client', recipient_email: email }
  expect((await write({ ...asked, subject: 'Your will' }, 'Please read it.')).error).toBeNull()
  await write({ matter_id: own.id, channel: 'internal', subject: 'Cy' }, 'He will not pay.')
  await write({ matter_id: other.id, channel: 'internal', subject: 'Price' }, 'Ten million.')
  await doWork()
  // The mail only brings the link to the page; what was written has to be read there.
  const mail = mails().findLast((html) => html.includes('/matter/'))!
  expect(mail).not.toContain('Please read it')
  const token = /\/matter\/(\w+)/.exec(mail)![1]!
  const links = await ben.client.from('juriva_client_links').select('token')
  // Not even an editor may read the token out of the table; here it is known only from the mail.
  expect(links.error?.code).toBe('42501')

  // Calls the function as the client's browser would: GET to read the page, POST with a body for
  // everything else. The session, once there is one, goes along as a bearer token.
  const call = async (body?: object, session?: string) => {
    const response = await backend.app.fetch(
      new Request('http://backend.test/functions/v1/juriva-client', {
        method: body ? 'POST' : 'GET',
        ...(body && { body: JSON.stringify(body) }),
        ...(session && { headers: { authorization: `Bearer ${session}` } }),
      }),
    )
    return { status: response.status, body: await response.json() }
  }
  expect((await call()).status).toBe(401)
  // Token and address without a code ask for a code to be mailed.
  await call({ token, email })
  // Until the mail is there, `exec` gives null and reading `[1]` from it throws, which makes
  // `waitFor` try again.
  const code = await vi.waitFor(() => /<h1[^>]*>(\d{6})</.exec(mails().join())![1])
  // The right code is refused with another address: link, address and code must belong together.
  expect((await call({ token, email: 'eve@example.com', code })).status).toBe(403)
  const { sessionToken } = (await call({ token, email, code })).body
  const { page } = (await call(undefined, sessionToken)).body
  expect(page.matter).toMatchObject({ title: 'Will of Cy', description: 'We write your will.' })
  expect(page.threads).toMatchObject([{ messages: [{ content: 'Please read it.' }] }])
  // Searches the whole page as text, so that the inner description, the internal thread and the
  // other matter can't show up in a field nobody thought of.
  expect(JSON.stringify(page)).not.toMatch(/Weak case|not pay|Secret|Ten million/)

  const threads = await ben.client.from('juriva_threads').select('id').eq('subject', 'Cy').single()
  // An internal thread of the client's own matter is answered as if it didn't exist.
  expect((await call({ thread: threads.data!.id, text: 'Aha' }, sessionToken)).status).toBe(404)
  const answer = { thread: page.threads[0].id, text: 'I will.' }
  await call(answer, sessionToken)
  // Its reply got lost on the way: pressed again, it is still one message.
  const answered = await call(answer, sessionToken)
  // Two messages are ben's first one and a single answer, although the answer was sent twice.
  expect(answered.body.page.threads[0].messages).toHaveLength(2)
  expect(answered.body.page.threads[0].messages[1]).toMatchObject({
    content: 'I will.',
    isOwn: true,
  })
  // Also whoever has the matter by now hears of it, though a colleague wrote.
  for (const { client } of [ben, ann]) {
    const notices = await client.from('notices').select('message').eq('event', 'message')
    expect(notices.data).toEqual([{ message: 'I will.' }])
  }

  // Closing the link stops both directions: colleagues can write neither in the old thread nor in
  // a new one to that address, and the session the client already has ends with 401.
  await ben.client.from('juriva_client_links').update({ is_active: false }).eq('matter_id', own.id)
  // A message doesn't open again what a colleague has closed.
  const late = { p_thread_id: page.threads[0].id, p_body: 'Are you there?' }
  expect((await ben.client.rpc('juriva_write', late)).error?.message).toContain('is closed')
  expect((await write({ ...asked, subject: 'Hello' }, 'Hello?')).error).not.toBeNull()
  expect((await call(undefined, sessionToken)).status).toBe(401)
})

// A changed value is written to the party, while null stands for deleting it.
it.each([
  ['was written to under a wrong address', { email: 'dora.lind@example.com' }],
  ['went over to the other side', { role: 'opposing' }],
  ['is no party any more', null],
])('closes the page of a client who %s', async (_, changed) => {
  const address = { role: 'client', email: 'dora@example.com' }
  const matter = await openMatter('Orchard', [
    { ...address, name: 'Dora Lind' },
    { ...address, name: 'Emil Lind', email: 'emil@example.com' },
  ])
  for (const p_email of ['dora@example.com', 'emil@example.com', 'aunt@example.com']) {
    await ben.client.rpc('juriva_invite_client', { p_matter_id: matter.id, p_email }).throwOnError()
  }
  const parties = ben.client.from('juriva_parties')
  // Both builders take the same filter, so just Dora's row is changed or deleted.
  await (changed ? parties.update(changed) : parties.delete())
    .match({ matter_id: matter.id, name: 'Dora Lind' })
    .throwOnError()
  const { data } = await ben.client
    .from('juriva_client_links')
    .select('email')
    .match({ matter_id: matter.id, is_active: true })
    .order('email')
    .throwOnError()
  // In all three cases only the page under Dora's first address closes.
  expect(data.map(({ email }) => email)).toEqual(['aunt@example.com', 'emil@example.com'])
})

it('writes to the other side by letter, takes in their answer, and keeps the rest inside', async () => {
  const matter = await openMatter('Fence', [{ name: 'Cy Tan', role: 'client' }])
  // Gives back the new thread's id, which the steps below use to read its messages.
  const open = async (thread: object, p_body: string) => {
    const p_thread = { workspace_id, matter_id: matter.id, ...thread } as never
    const { data } = await ben.client.rpc('juriva_open_thread', { p_thread, p_body }).throwOnError()
    return data
  }
  const inside = await open({ channel: 'internal', subject: 'Fence' }, 'They will give in.')
  const recipient_email = 'roe@opposing.example'
  const thread = await open(
    { channel: 'opposing', subject: 'The fence', recipient_email },
    'Please take it down.',
  )
  const letters = await backend.service.from('mail_letters').select('email, fields')
  // Exactly one letter may be there, so the internal thread must not have produced any.
  expect(letters.data).toMatchObject([
    { email: recipient_email, fields: { l1: 'Please take it down.' } },
  ])

  const said = async (id: unknown) =>
    (
      await ann.client
        .from('juriva_messages')
        .select()
        .eq('thread_id', id as string)
    ).data!
  const marks = () => ann.client.from('juriva_thread_marks')
  const put_away = { workspace_id, thread_id: thread as string, is_archived: true }
  // ann puts the thread away for herself, so that the answer has something to bring back.
  await marks().insert(put_away).throwOnError()

  const [letter] = await said(thread)
  // The reply is tied to its thread by the id of the letter it answers and not by its subject.
  const answer = { id: letter!.letter_id, event: 'replied', from: recipient_email, name: 'H. Roe' }
  // Hands in the reply as though it had been read from the mailbox; `doWork` then turns it into a
  // message.
  await backend.service
    .rpc('note_returned_mail', {
      p_mailbox: 'in@example.com',
      p_validity: '1',
      p_last_uid: 1,
      p_events: [{ ...answer, text: 'Never.', message_id: '<a@roe>', at: '2027-03-01T10:00:00Z' }],
    })
    .throwOnError()
  await doWork()
  expect((await said(thread)).map(({ sender_name, body }) => [sender_name, body])).toContainEqual([
    'H. Roe',
    'Never.',
  ])
  // An answer takes the thread out of ann's archive again.
  expect((await marks().select('is_archived')).data).toEqual([{ is_archived: false }])
  // The reply went to the letter's thread alone, though both threads belong to one matter.
  expect(await said(inside)).toHaveLength(1)
  // If an internal thread could become a client one, what was said inside would show on the
  // client's page.
  const moved = await ben.client
    .from('juriva_threads')
    .update({ channel: 'client' } as never)
    .eq('id', inside as string)
  expect(moved.error?.code).toBe('42501')
})

it('finds in the log what people wrote, and what a rule did by itself', async () => {
  const rule = {
    workspace_id,
    app: 'juriva',
    name: 'On to court',
    event: 'status_changed',
    event_settings: { to: 'court' },
    steps: [
      { kind: 'act', id: 'a', action: 'send_notification', settings: { message: '{{title}}!' } },
      // On the day itself.
      { kind: 'act', id: 'b', action: 'add_deadline', settings: { title: 'File', days: '0' } },
    ],
    is_active: true,
  }
  // The rule has to be there before ben moves the matter to court, as that change is what sets it
  // off.
  await ann.client.from('rules').insert(rule).throwOnError()
  const { id } = await openMatter('Well', [{ name: 'Ida Moe', role: 'client' }])
  const p_thread = { workspace_id, matter_id: id, channel: 'internal', subject: 'The well' }
  await ben.client
    .rpc('juriva_open_thread', { p_thread, p_body: 'It is dry.' } as never)
    .throwOnError()
  await ben.client.from('juriva_matters').update({ status: 'court' }).eq('id', id).throwOnError()
  await doWork()

  const dates = ann.client.from('juriva_events').select('title, starts_on').eq('matter_id', id)
  // Zero days from the change gives the day of the clock itself, 1 March, so this rests on the
  // clock being back at `start`.
  expect((await dates).data).toEqual([{ title: 'File', starts_on: '2027-03-01' }])
  const { data } = await ann.client.from('history').select().eq('scope_id', id).throwOnError()
  // Reads the rows the way the app does, through `readAct` and `listActivity`, and keeps the
  // action and who did it.
  const found = (category: string) =>
    listActivity(data!.map(readAct), { category }).map(({ action, user }) => [action, user])
  // What the rule did is logged under the rule's name and not under ben's, though his change
  // started it.
  expect(found('system')).toEqual([
    ['Reminder Sent', 'Rule “On to court”'],
    ['Date Entered', 'Rule “On to court”'],
  ])
  expect(found('user')).toEqual([['Message Written', 'ben']])
  // The log says that ben wrote, but must not repeat his words.
  expect(JSON.stringify(data)).not.toContain('It is dry.')
})
