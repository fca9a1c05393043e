/*
 * Checks against a test backend that the database itself keeps the rules of the helpdesk, whatever
 * a client sends. Three people share one workspace: ann, for whom it is set up, ben as editor and
 * a viewer. The tests run in order on that same workspace, and the last one deletes it, so new
 * ones belong before it. Refusals are told by code: 42501 is PostgreSQL's for a missing right and
 * 23514 for a failed check, while a code such as PT422 sets the HTTP status of the answer.
 */
import { afterAll, beforeAll, expect, it } from 'vitest'
import {
  openTestBackend,
  type TestBackend,
  type TestUser,
} from '../../../../tests/ground/backend.ts'
import type { Json } from '../../../lib/database.generated.ts'

let backend: TestBackend
let ann: TestUser
let ben: TestUser
let viewer: TestUser
let workspace_id: string

beforeAll(async () => {
  backend = await openTestBackend({ PAGE_URL: 'http://page.test' })
  ann = await backend.user('ann')
  ben = await backend.user('ben')
  viewer = await backend.user('vic')
  workspace_id = await backend.workspace(ann, [
    [ben, 'editor'],
    [viewer, 'viewer'],
  ])
})
afterAll(() => backend.close())

/**
 * Opens a ticket as ann and returns its id. `more` comes last, so it can add tags or an assignee
 * and replace the defaults. An error is thrown, so that a test doesn't go on without its ticket.
 */
async function ask(subject: string, more: object = {}) {
  const p_ticket = { subject, channel: 'phone', contact: { name: 'Zoe' }, ...more }
  const { data, error } = await ann.client.rpc('assistra_create_ticket', {
    p_workspace_id: workspace_id,
    p_ticket: p_ticket as never,
  })
  if (error) throw error
  return data
}
const ticketOf = async (id: string) =>
  (await ann.client.from('assistra_tickets').select().eq('id', id).single()).data!
/**
 * Undefined means that the request went through, so a missing refusal fails the comparison.
 */
const codeOf = async (answer: PromiseLike<{ error: { code: string } | null }>) =>
  (await answer).error?.code

it('leaves to the database what nobody else may say of a ticket', async () => {
  const id = await ask('Lamp')
  const tickets = () => ben.client.from('assistra_tickets')
  expect(await codeOf(tickets().update({ ticket_number: 99 }).eq('id', id))).toBe('42501')
  expect(await codeOf(tickets().delete().eq('id', id))).toBe('42501')
  // Ben may assign tickets, but not to a viewer: the value is refused here, not the right to
  // change the column.
  expect(await codeOf(tickets().update({ assignee_id: viewer.id }).eq('id', id))).toBe('PT422')
  // For the viewer the update finds no row that may be changed, which gives an empty list and no
  // error. That is why the rows are compared here and not a code.
  const { data } = await viewer.client
    .from('assistra_tickets')
    .update({ status: 'closed' })
    .eq('id', id)
    .select()
  expect(data).toEqual([])

  // The message names no sender; the row that comes back shows that the database put ben there.
  const message = { workspace_id, ticket_id: id, body: 'A note', is_internal: true }
  const { data: note } = await ben.client
    .from('assistra_messages')
    .insert(message)
    .select()
    .single()
  expect(note).toMatchObject({ sender_id: ben.id, letter_id: null })
  const messages = () => ben.client.from('assistra_messages')
  // A note can't be made visible to the customer afterwards, nor removed, even by the person who
  // wrote it.
  expect(await codeOf(messages().update({ is_internal: false }).eq('id', note!.id))).toBe('42501')
  expect(await codeOf(messages().delete().eq('id', note!.id))).toBe('42501')
  expect(await codeOf(viewer.client.from('assistra_messages').insert(message))).toBe('42501')
})

it('shows who wrote what a customer is said to have said', async () => {
  const ticket_id = await ask('Bench')
  const { data } = await ben.client
    .from('assistra_messages')
    .insert({ workspace_id, ticket_id, body: 'I cancel.', sender_type: 'customer' })
    .select()
    .single()
  // The row is marked as the customer's, yet keeps ben as its sender and says in the name that it
  // was noted down.
  expect(data).toMatchObject({
    sender_id: ben.id,
    sender_name: expect.stringMatching(/^Zoe \(noted by /),
  })
})

it('holds back what one colleague could spoil for all, or leave in another’s name', async () => {
  const id = await ask('Shelf')
  const change = (values: object) =>
    codeOf(ben.client.from('assistra_tickets').update(values).eq('id', id))
  expect(await change({ tags: ['x'.repeat(30_000)] })).toBe('23514')
  // PostgreSQL takes 'infinity' as a valid time, so the type of the column alone wouldn't stop it.
  expect(await change({ snoozed_until: 'infinity' })).toBe('23514')
  const article = { workspace_id, title: 'T', slug: 't', author_id: ann.id }
  expect(await codeOf(ben.client.from('assistra_kb_articles').insert(article))).toBe('42501')
  // The same article under ben's own name goes through, which shows that the refusal above was
  // about the author.
  const own = await ben.client
    .from('assistra_kb_articles')
    .insert({ ...article, author_id: ben.id })
  expect(own.error).toBeNull()
})

it('shows nothing any more to somebody who was removed, and tells the others in their place', async () => {
  // Somebody of this test's own is removed, so the people whom later tests need stay members.
  const gone = await backend.user('gus')
  const member = { workspace_id, user_id: gone.id, role: 'editor' as const }
  await backend.service.from('workspace_members').insert(member).throwOnError()
  const ticket_id = await ask('Secret stool', { assignee_id: gone.id })
  const notices = async () =>
    (await gone.client.from('notices').select('title').throwOnError()).data
  // The one notice comes from the ticket being assigned to him as it was opened.
  expect(await notices()).toHaveLength(1)
  await backend.service.from('workspace_members').delete().eq('user_id', gone.id).throwOnError()
  // He asks with the same client as before: losing the membership is enough to hide notices that
  // were already there.
  expect(await notices()).toEqual([])
  // The customer answers once the assignee is gone, so the news has to reach ben, to whom the
  // ticket was never assigned.
  const answer = { workspace_id, ticket_id, body: 'Anybody there?', sender_type: 'customer' }
  await backend.service.from('assistra_messages').insert(answer).throwOnError()
  const told = await ben.client
    .from('notices')
    .select('event')
    .eq('place', `tickets/${ticket_id}`)
    .throwOnError()
  expect(told.data).toEqual([{ event: 'reply' }])
})

it('mails nothing about tickets to a watcher who is only a guest by now', async () => {
  const ticket_id = await ask('Safe')
  // She begins to watch while still a viewer; the role is lowered afterwards, so the watcher's row
  // is already there.
  await viewer.client
    .from('assistra_ticket_watchers')
    .insert({ workspace_id, ticket_id, user_id: viewer.id })
  const setRole = (role: 'guest' | 'viewer') =>
    backend.service.from('workspace_members').update({ role }).eq('user_id', viewer.id)
  await setRole('guest')
  // Works on the database directly as its owner: it makes news due at once for every watcher and
  // runs the pass by hand, so the test needn't wait for the time to come.
  const [count] = await backend.context.engine.asOwner(async (db) => {
    await db.query('update assistra_ticket_watchers set news = 1, mail_due_at = now()')
    await db.query('select public.assistra_pass()')
    return (await db.query('select count(*)::int as letters from mail_letters')).rows
  })
  // The role is given back before the expectation, so that a failure there doesn't leave her a
  // guest for the tests that follow.
  await setRole('viewer')
  expect(count).toEqual({ letters: 0 })
})

it('lets a scheduled answer be withdrawn until it has left, and nothing else', async () => {
  const ticket_id = await ask('Chair')
  // An hour ahead, so that the answer doesn't fall due while the test runs.
  const scheduled_for = new Date(Date.now() + 3_600_000).toISOString()
  const rows = () => ben.client.from('assistra_scheduled_messages')
  const row = { workspace_id, ticket_id, body: 'Tomorrow', scheduled_for }
  // Ann schedules and ben withdraws: it needn't be one's own answer.
  const { data } = await ann.client
    .from('assistra_scheduled_messages')
    .insert(row)
    .select()
    .single()
  const id = data!.id
  // Neither the text nor another status than 'cancelled' can be written, though the row is still
  // waiting.
  expect(await codeOf(rows().update({ body: 'Never' }).eq('id', id))).toBe('42501')
  expect(await codeOf(rows().update({ status: 'sent' }).eq('id', id))).toBe('42501')
  const cancel = () => rows().update({ status: 'cancelled' }).eq('id', id).select()
  // The second attempt finds nothing left to withdraw and gives an empty list, not an error.
  expect((await cancel()).data).toMatchObject([{ status: 'cancelled' }])
  expect((await cancel()).data).toEqual([])
})

it('runs a macro whole or not at all, and once for each press', async () => {
  const id = await ask('Desk')
  const add = async (actions: object[]) =>
    (
      await ann.client
        .from('assistra_macros')
        .insert({ workspace_id, name: 'M', actions: actions as never, is_shared: false })
        .select()
        .single()
    ).data!
  // `p_press` stands for one press of the button, and `p_shown` carries the actions as the person
  // saw them, to be held against what is stored.
  const run = (person: TestUser, macro: { id: string; actions: Json }, p_press: string) =>
    person.client.rpc('assistra_run_macro', {
      p_macro_id: macro.id,
      p_ticket_ids: [id],
      p_press,
      p_shown: macro.actions,
    })
  const good = await add([
    { type: 'note', value: 'Seen by {{agent}}' },
    { type: 'add_tags', value: 'vip' },
    { type: 'assign', value: 'me' },
  ])
  const press = crypto.randomUUID()
  // The same press twice, as when a request is repeated. One note afterwards shows that the second
  // call added nothing; tags and assignee alone wouldn't show it.
  await run(ann, good, press)
  await run(ann, good, press)
  // 'me' stands for the person who runs the macro, here ann.
  expect(await ticketOf(id)).toMatchObject({ tags: ['vip'], assignee_id: ann.id })
  const notes = await ann.client.from('assistra_messages').select('body').eq('ticket_id', id)
  expect(notes.data).toHaveLength(1)
  // What a colleague wrote into it since isn't sent in somebody's name.
  const changed = { ...good, actions: [{ type: 'reply', value: 'You are fired' }] }
  expect((await run(ann, changed, crypto.randomUUID())).error?.code).toBe('PT409')
  // Somebody else's own macro isn't there for others.
  expect((await run(ben, good, crypto.randomUUID())).error?.code).toBe('42501')

  // The first action would work and the second has a status that doesn't exist. That the tag
  // 'half' is missing afterwards shows that the first was undone.
  const bad = await add([
    { type: 'add_tags', value: ['half'] },
    { type: 'status', value: 'lost' },
  ])
  expect((await run(ann, bad, crypto.randomUUID())).error).toBeTruthy()
  expect((await ticketOf(id)).tags).toEqual(['vip'])
})

it('takes as many conditions as people put together, for each ticket is held against them', async () => {
  const rule = (count: number) => ({
    workspace_id,
    name: 'Many',
    trigger_event: 'created',
    conditions: Array.from({ length: count }, () => ({
      field: 'subject',
      operator: 'contains',
      value: 'x',
    })),
  })
  const rules = ann.client.from('assistra_automation_rules')
  // The limit lies at 200: one more is refused by a check, and exactly 200 are taken.
  expect((await rules.insert(rule(201))).error?.code).toBe('23514')
  expect((await rules.insert(rule(200))).error).toBeNull()
  // Removed again, since the rule is triggered by new tickets and the tests below open more of
  // them.
  await rules.delete().eq('name', 'Many')
  const preview = {
    p_workspace_id: workspace_id,
    p_conditions: { conditions: rule(201).conditions },
  }
  // The count of a segment, which stores no rule, keeps to the same limit but refuses with another
  // code.
  expect((await ann.client.rpc('heraldo_count_segment', preview)).error?.code).toBe('PT422')
})

it('merges and renames tags on every ticket, closed ones too', async () => {
  const [one, two] = [
    await ask('One', { tags: ['bug', 'vip'] }),
    await ask('Two', { tags: ['bug'] }),
  ]
  // Closed before the renaming, so that what follows also covers tickets nobody works on any more.
  await ann.client.from('assistra_tickets').update({ status: 'closed' }).eq('id', two)
  const { data: tag } = await ann.client
    .from('assistra_tags')
    .insert({ workspace_id, name: 'bug' })
    .select()
    .single()
  const p_id = tag!.id
  await ben.client.rpc('assistra_rename_tag', { p_id, p_name: ' fault ' })
  // The blanks around the new name are gone, and the closed ticket has it.
  expect((await ticketOf(two)).tags).toEqual(['fault'])
  const merge = (p_target_name: string) =>
    ben.client.rpc('assistra_merge_tag', { p_source_id: p_id, p_target_name })
  // By now the tag is itself called 'fault', and merging it into itself is refused.
  expect((await merge('fault')).error?.code).toBe('PT422')
  // A plain update of the name, without the function, reaches the tickets just the same.
  await ben.client.from('assistra_tags').update({ name: 'defect' }).eq('id', p_id)
  expect((await ticketOf(two)).tags).toEqual(['defect'])
  await merge('vip')
  // This ticket had both 'defect' and 'vip'; the merge leaves 'vip' once and not twice.
  expect((await ticketOf(one)).tags).toEqual(['vip'])
  expect((await ticketOf(two)).tags).toEqual(['vip'])
})

it('finds words in every language, and a number as a number', async () => {
  const lamp = await ask('ランプが点灯しません')
  const bill = await ask('الفاتورة 12')
  const search = async (p_text: string) =>
    (
      await ben.client.rpc('assistra_find_tickets', { p_workspace_id: workspace_id, p_text })
    ).data!.map(({ ticket_id }) => ticket_id)
  // Two characters from the middle of a sentence without blanks are found; the same two the other
  // way round, below, are not.
  expect(await search('点灯')).toEqual([lamp])
  expect(await search('灯点')).toEqual([])
  // An unfinished word is found in the last place only, as while typing: before the number it
  // gives nothing, after the number it finds the ticket.
  expect(await search('الفات 12')).toEqual([])
  expect(await search('12 الفات')).toEqual([bill])
  expect(await search(`#${(await ticketOf(lamp)).ticket_number}`)).toEqual([lamp])
})

it('routes by the first rule that fits, in turns or to the least busy', async () => {
  // The order of `agent_ids` matters: it decides between equals and sets the order of turns.
  const rule = (more: object) => ({ workspace_id, name: 'R', agent_ids: [ann.id, ben.id], ...more })
  await ann.client.from('assistra_routing_rules').insert([
    rule({
      position: 0,
      conditions: { tags: ['vip'] },
      strategy: 'least_busy',
      max_open_tickets: 2,
    }),
    rule({ position: 1, conditions: { channel: ['email'] }, strategy: 'round_robin' }),
  ])
  // The open tickets of each person are handed in, so the cases don't depend on what earlier tests
  // left behind.
  const route = async (p_ticket: object, p_open_counts: object = {}) =>
    (
      await ben.client.rpc('assistra_route_ticket', {
        p_workspace_id: workspace_id,
        p_ticket: p_ticket as never,
        p_open_counts: p_open_counts as never,
      })
    ).data
  const vip = { tags: ['vip'], channel: 'email' }
  // Ann has one open ticket and ben none, so ben is the least busy. With no counts at all they are
  // equal, and ann comes first in the list.
  expect(await route(vip, { [ann.id]: 1 })).toBe(ben.id)
  expect(await route(vip)).toBe(ann.id)
  // Both have enough, so the next rule decides, which begins with its second person.
  expect(await route(vip, { [ann.id]: 2, [ben.id]: 3 })).toBe(ben.id)
  // Without the tag only the second rule is left; a ticket that names no channel passes it, and
  // after ben it is ann's turn.
  expect(await route({ tags: [] })).toBe(ann.id)
  // A phone ticket without the tag fits neither rule, and so nobody is chosen.
  expect(await route({ tags: [], channel: 'phone' })).toBeNull()
})

it('counts satisfaction as people would', async () => {
  // Written by the service client, since the surveys and their times are made up here and not
  // answered by a customer.
  const add = (rating: number | null, submitted_at: string | null) =>
    backend.service.from('assistra_csat_surveys').insert({ workspace_id, rating, submitted_at })
  // A Saturday, the Sunday after it, and that week's Saturday.
  await add(5, '2027-01-02T12:00:00Z')
  // The Sunday opens a new week: it counts with the two that follow, under 2027-01-03, while the
  // Saturday before belongs to 2026-12-27.
  await add(4, '2027-01-03T12:00:00Z')
  await add(3, '2027-01-09T12:00:00Z')
  await add(1, '2027-01-09T13:00:00Z')
  // Six surveys without an answer bring the total to ten, so four answers make a rate of 40. They
  // don't lower the average: 13 over 4 is 3.25, given as 3.3.
  for (let i = 0; i < 6; i++) await add(null, null)
  const { data } = await ann.client.rpc('assistra_csat_metrics', {
    p_workspace_id: workspace_id,
    p_zone: 'UTC',
  })
  expect(data).toMatchObject({
    totalSurveys: 10,
    responseRate: 40,
    avgRating: 3.3,
    npsScore: 25,
    trendByWeek: [
      { week: '2026-12-27', count: 1 },
      { week: '2027-01-03', count: 3 },
    ],
  })
})

// Has to stay last, as it deletes the workspace that the other tests share. By then tickets have
// messages, watchers and more hanging on them, which mustn't hold up the deletion.
it('goes with its workspace, whatever hangs on its tickets', async () => {
  await ann.client.from('workspaces').delete().eq('id', workspace_id).throwOnError()
  // Counted by the service client, which sees rows whatever the membership, so zero means deleted
  // and not merely hidden.
  const { count } = await backend.service
    .from('assistra_tickets')
    .select('id', { count: 'exact', head: true })
  expect(count).toBe(0)
})
