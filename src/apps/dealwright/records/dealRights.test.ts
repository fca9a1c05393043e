/*
 * Checks what the deal tables and their database functions allow, by calling them as users with
 * different roles and comparing the rows or error codes that come back. One backend, one workspace
 * and one list of stages are set up before the tests and shared by them; ann creates the workspace
 * and ben joins it as an editor. The small helpers mostly write and read as ann, after which a
 * test acts as ben, a guest, a viewer or the service. Nothing is reset in between, so settings,
 * members and notices left by one test are still there for those after it.
 */
import { afterAll, beforeAll, expect, it } from 'vitest'
import {
  openTestBackend,
  type TestBackend,
  type TestUser,
} from '../../../../tests/ground/backend.ts'

let backend: TestBackend
let ann: TestUser
let ben: TestUser
let workspaceId: string
let stages: { id: string; pipeline_id: string }[]

beforeAll(async () => {
  backend = await openTestBackend()
  ann = await backend.user('ann')
  ben = await backend.user('ben')
  workspaceId = await backend.workspace(ann, [[ben, 'editor']])
  // Has to come before the stages are read. The tests index them up to stages[3], so at least four
  // must come back, in the order of their position.
  await ann.client.rpc('dealwright_begin', { p_workspace_id: workspaceId })
  stages = (await ann.client.from('dealwright_stages').select().order('position')).data!
})
afterAll(() => backend.close())

/**
 * Fields in more win, because they are spread last: a stage_id given there replaces the first
 * stage, while pipeline_id stays that of the first. An error is thrown rather than returned, so a
 * test can expect the call to reject with a given code.
 */
async function addDeal(title: string, more: object = {}) {
  const [{ id: stage_id, pipeline_id }] = stages as [(typeof stages)[0]]
  const row = { workspace_id: workspaceId, pipeline_id, stage_id, title, ...more }
  const { data, error } = await ann.client.from('dealwright_deals').insert(row).select().single()
  if (error) throw error
  return data
}
const dealOf = async (id: string) =>
  (await ann.client.from('dealwright_deals').select().eq('id', id).single()).data!
/**
 * Marks the deal as deleted but keeps its row, so setting deleted_at back to null restores it. The
 * request goes out only once the caller awaits it.
 */
const hide = (id: string) =>
  ann.client.from('dealwright_deals').update({ deleted_at: new Date().toISOString() }).eq('id', id)
const merge = async (kept: string, duplicate: string) => {
  const ids = { p_primary_id: kept, p_duplicate_ids: [duplicate] }
  expect((await ann.client.rpc('dealwright_merge_deals', ids)).error).toBeNull()
}
/**
 * A refused insert gives null here instead of throwing, and shows up only when a caller reads a
 * field of the result.
 */
const comment = async (person: TestUser, deal_id: string, content: string) =>
  (
    await person.client
      .from('dealwright_deal_comments')
      .insert({ deal_id, content } as never)
      .select()
      .single()
  ).data!
const commentsOf = async (dealId: string) =>
  (
    await ann.client.from('dealwright_deal_comments').select('content').eq('deal_id', dealId)
  ).data!.map(({ content }) => content)

it('lets nobody remove a colleague’s comment by way of their own, or with the deal', async () => {
  const deal = await addDeal('Roof')
  const [hers, his] = [await comment(ann, deal.id, 'Hers'), await comment(ben, deal.id, 'His')]
  const comments = () => ben.client.from('dealwright_deal_comments')
  // Ben tries to hang ann's comment below his own, so that deleting his might take hers along.
  // 42501 is the Postgres code for insufficient privilege.
  const below = await comments().update({ parent_id: his.id }).eq('id', hers.id)
  expect(below.error?.code).toBe('42501')
  await ann.client
    .from('dealwright_deal_comments')
    .insert({ deal_id: deal.id, content: 'Her answer', parent_id: his.id } as never)
  // By now ann's answer hangs below this comment. Ben may delete his own, yet her answer has to
  // outlive its parent, as the last check of this test shows.
  expect((await comments().delete().eq('id', his.id)).error).toBeNull()
  expect((await ben.client.from('dealwright_deals').delete().eq('id', deal.id)).error).toBeTruthy()
  expect(await commentsOf(deal.id)).toEqual(['Hers', 'Her answer'])
})

it('tells whoever is named in a comment, and nobody whose name only begins like that', async () => {
  const deal = await addDeal('Door')
  await comment(ben, deal.id, 'Ask @Anna')
  await comment(ben, deal.id, 'Look, @Ann!')
  const told = ann.client.from('notices').select('message').eq('event', 'mention')
  expect((await told).data).toEqual([{ message: 'Look, @Ann!' }])

  // An investor who is a guest reads no word of it.
  const gus = await backend.user('gus')
  const place = { workspace_id: workspaceId, user_id: gus.id, role: 'guest' } as const
  await backend.service.from('workspace_members').insert(place)
  await comment(ben, deal.id, 'Not a word to @Gus')
  // No filter on the event here: gus is named exactly, and still may not have a notice of any
  // kind.
  expect((await gus.client.from('notices').select()).data).toEqual([])
})

it('sends a rule’s mails in the name of whoever wrote it, not of who adds the deal', async () => {
  // The id doubles as the name, which lets a run be traced back to its rule by name.
  const rule = (id: string) => ({
    id,
    name: id,
    trigger: 'deal_created',
    enabled: true,
    conditions: [],
    actions: [],
  })
  // There is one row for each workspace and key, so a save replaces the whole list and not a
  // single rule.
  const save = (person: TestUser, value: object[]) =>
    person.client
      .from('dealwright_settings')
      .upsert(
        { workspace_id: workspaceId, key: 'automations', value: value as never },
        { onConflict: 'workspace_id,key' },
      )
  // Ben claims that ann wrote his rule, then ann saves the list again with no author given. His
  // rule must stay his through both, and only the rule that is new in her save becomes hers. Ann
  // also adds the deal, so ben's id on a run cannot come from there.
  await save(ben, [{ ...rule('his'), written_by: ann.id }])
  await save(ann, [rule('his'), rule('hers')])
  const deal = await addDeal('Ruled')
  const { data } = await ann.client
    .from('dealwright_runs')
    .select('name, author_id')
    .eq('deal_id', deal.id)
    .order('name')
  expect(data).toEqual([
    { name: 'hers', author_id: ann.id },
    { name: 'his', author_id: ben.id },
  ])

  // Written under another name, and renamed.
  const settings = () => ben.client.from('dealwright_settings')
  // The row has to go first, or the renaming below would collide with it on workspace and key.
  await settings().delete().eq('key', 'automations')
  const forged = [{ ...rule('forged'), written_by: ann.id }]
  // Under the key "notes" the list is ordinary data. Only the change of key turns it into rules,
  // so the author has to be settled on that update too, and has to be ben, who made it.
  await settings().insert({ workspace_id: workspaceId, key: 'notes', value: forged })
  await settings().update({ key: 'automations' }).eq('key', 'notes')
  // Adding any deal sets off the saved rule; the title only happens to match. The run is then
  // found by the name of the rule.
  const authorOf = async (name: string) => {
    await addDeal(name)
    return (await ann.client.from('dealwright_runs').select('author_id').eq('name', name)).data
  }
  expect(await authorOf('forged')).toEqual([{ author_id: ben.id }])
  // Nobody knows who wrote one that is older than these signatures.
  const old = { value: [rule('old')] }
  await backend.service.from('dealwright_settings').update(old).eq('key', 'automations')
  expect(await authorOf('old')).toEqual([{ author_id: null }])
  // Later tests add deals as well, and the rule would run for each of them.
  await settings().delete().eq('key', 'automations')
})

it('keeps the way of a deal as it was, and its proposal’s link from those who only read', async () => {
  const deal = await addDeal('Moved')
  await ann.client.from('dealwright_deals').update({ stage_id: stages[1]!.id }).eq('id', deal.id)
  const moves = () => ben.client.from('dealwright_activities')
  const entry = { deal_id: deal.id, type: 'stage_change' }
  const forged = { ...entry, workspace_id: workspaceId, title: 'Moved to Won' }
  // The move made by ann has left its own entry, though no test code wrote one. Ben may not add
  // another by hand.
  expect((await moves().insert(forged)).error?.code).toBe('42501')
  // A delete that row rules forbid matches no rows and reports no error, so the proof is the empty
  // list here and the one entry still found afterwards.
  expect((await moves().delete().match(entry).select('id')).data).toEqual([])
  expect((await moves().select('id').match(entry)).data).toHaveLength(1)

  const vic = await backend.user('vic')
  const member = { workspace_id: workspaceId, user_id: vic.id, role: 'viewer' as const }
  await backend.service.from('workspace_members').insert(member)
  await ann.client.rpc('dealwright_share_deal', {
    p_deal_id: deal.id,
    p_title: '',
    p_description: '',
    p_branding: {},
    p_settings: {},
    p_attachment_ids: [],
    p_expires_at: null as never,
  })
  // Asks for the id alone, since ben may read that column but is refused the token further down.
  const links = ({ client }: TestUser) => client.from('dealwright_deal_shares').select('id')
  const shared = await links(ben).eq('deal_id', deal.id).single().throwOnError()
  // With it, a colleague could accept in the customer's name.
  const link = { p_kind: 'proposal', p_id: shared.data.id }
  expect((await ann.client.rpc('own_outside_link', link)).data).toMatch(/^[0-9a-f]{64}$/)
  expect((await ben.client.rpc('own_outside_link', link)).error?.code).toBe('42501')
  const token = await ben.client.from('dealwright_deal_shares').select('token')
  expect(token.error?.code).toBe('42501')
  // The viewer gets no error, just no rows: even the existence of the share stays hidden.
  expect((await links(vic)).data).toEqual([])
})

it('goes on each day, whatever a reminder says', async () => {
  await addDeal('Quiet', { owner_id: ann.id })
  const quiet = { type: 'inactivity', enabled: true }
  // Values a settings row can hold but a count of days cannot: a fraction, a number beyond the
  // 32-bit limit of 2,147,483,647, and a word. The daily run has to get past each without an
  // error.
  for (const reminder of [
    ...[2.5, 99_999_999_999, 'soon'].map((days) => ({ name: 'Quiet', inactivityDays: days })),
    // Due at once, and without a word.
    { inactivityDays: 0 },
  ]) {
    const value = [{ ...quiet, ...reminder }]
    await ben.client
      .from('dealwright_settings')
      .upsert(
        { workspace_id: workspaceId, key: 'smartReminders', value },
        { onConflict: 'workspace_id,key' },
      )
    const { error } = await backend.service.rpc('dealwright_daily', { p_workspace_id: workspaceId })
    // The second argument names the reminder at fault when the check fails.
    expect(error, JSON.stringify(reminder)).toBeNull()
  }
})

it('starts a stage’s mails once for a deal that is dragged to and fro', async () => {
  const steps = [{ subject: 'Welcome', body: 'Hi', delayDays: 0 }]
  await ann.client
    .from('dealwright_stage_triggers')
    .insert({ workspace_id: workspaceId, stage_id: stages[1]!.id, sequence_config: { steps } })
  const deal = await addDeal('Dragged')
  // The deal starts in stage 0, so it goes 0, 1, 0, 1 and enters the stage with the mails twice.
  // Only one sequence may come of it.
  for (const at of [1, 0, 1]) {
    const stage_id = stages[at]!.id
    await ann.client.from('dealwright_deals').update({ stage_id }).eq('id', deal.id)
  }
  const { data } = await ann.client
    .from('dealwright_runs')
    .select()
    .match({ deal_id: deal.id, kind: 'sequence' })
  expect(data).toHaveLength(1)
})

it('hands on what people write to a merged deal, and nothing else', async () => {
  const contact = async (email: string) =>
    (
      await ann.client
        .from('dealwright_contacts')
        .insert({ workspace_id: workspaceId, name: email, email })
        .select()
        .single()
    ).data!
  const other = await contact('other@x.example')
  const kept = await addDeal('Kept', { company_name: 'Foo', contact_email: 'foo@x.example' })
  const gone = await addDeal('Gone', {
    company_name: 'Acme Inc',
    contact_id: other.id,
    contact_email: other.email,
  })
  // Both deals get the same series, with a first step three days off. After the merge the kept
  // deal must have one active series, not two.
  for (const p_deal_id of [kept.id, gone.id]) {
    const p_sequence = { name: 'Follow-up', steps: [{ subject: 'Hi', body: '', delayDays: 3 }] }
    await ann.client.rpc('dealwright_start_sequence', { p_deal_id, p_sequence })
  }
  await merge(kept.id, gone.id)
  const series = { deal_id: kept.id, kind: 'sequence', status: 'active' }
  expect((await ann.client.from('dealwright_runs').select().match(series)).data).toHaveLength(1)
  // Written to the deal that was merged away, as by someone who still had it open. The comment and
  // the file must both land on the kept deal.
  await comment(ben, gone.id, 'Written on the train')
  const file = { workspace_id: workspaceId, deal_id: gone.id, file_name: 'a', file_key: 'a' }
  const { data } = await ben.client.from('dealwright_deal_attachments').insert(file).select()
  expect(data).toMatchObject([{ deal_id: kept.id }])
  expect(await commentsOf(kept.id)).toEqual(['Written on the train'])

  const email = 'corrected@x.example'
  // The contact and the company name belonged to the merged deal only. Correcting the one and
  // renaming the other must leave the kept deal with its own "Foo" and its own address.
  await ann.client.from('dealwright_contacts').update({ email }).eq('id', other.id)
  await ann.client.rpc('dealwright_merge_companies', {
    p_workspace_id: workspaceId,
    p_name: 'Acme',
    p_company_id: 'acme',
    p_duplicate_names: ['Acme Inc'],
  })
  expect(await dealOf(kept.id)).toMatchObject({
    company_name: 'Foo',
    contact_email: 'foo@x.example',
  })
})

it('takes no answer to the proposal of a deleted deal, and lets its stage go', async () => {
  // Uses a stage that no other test puts a deal in, because it is deleted below.
  const deal = await addDeal('Deleted', { stage_id: stages[3]!.id })
  const { data: token } = await ann.client.rpc('dealwright_share_deal', {
    p_deal_id: deal.id,
    p_title: '',
    p_description: '',
    p_branding: {},
    p_settings: { requireApproval: true },
    p_attachment_ids: [],
    p_expires_at: null as never,
  })
  const accept = { token, answer: { approves: true, name: 'Zoe' } }
  const call = () => backend.client().functions.invoke('dealwright-proposal', { body: accept })
  await hide(deal.id)
  // The same answer is sent twice: refused with 404 while the deal is hidden, and accepted once it
  // is restored, even though its stage has gone by then.
  expect((await call()).error?.context.status).toBe(404)
  const removed = await ann.client.from('dealwright_stages').delete().eq('id', stages[3]!.id)
  expect(removed.error).toBeNull()
  await ann.client.from('dealwright_deals').update({ deleted_at: null }).eq('id', deal.id)
  expect((await call()).data.proposal.answer).toBe('approved')

  const shares = () => ben.client.from('dealwright_deal_shares')
  expect((await shares().update({ status: 'revoked' }).eq('deal_id', deal.id)).error).toBeNull()
  // Revoking goes one way for ben: he may end a share but not bring it back.
  expect((await shares().update({ status: 'active' }).eq('deal_id', deal.id)).error).toBeTruthy()
})

it('lets colleagues do each other’s planned mails, but not rewrite what was sent', async () => {
  const deal = await addDeal('Written to')
  const letter = { workspace_id: workspaceId, deal_id: deal.id, type: 'email' }
  const sent = { ...letter, title: 'Sent', completed_at: new Date().toISOString() }
  const activities = ({ client }: TestUser) => client.from('dealwright_activities')
  await activities(ann).insert([sent, { ...letter, title: 'Planned', completed_at: null }] as never)
  // Returns the titles of the rows that were changed, so an empty list means the update was not
  // allowed to touch any.
  const rewrite = async (person: TestUser, title: string) =>
    (
      await activities(person)
        .update({ description: 'Half the price' })
        .match({ deal_id: deal.id, title })
        .select('title')
    ).data
  expect(await rewrite(ben, 'Sent')).toEqual([])
  expect(await rewrite(ben, 'Planned')).toHaveLength(1)
  expect(await rewrite(ann, 'Sent')).toHaveLength(1)
  // Asks to delete both mails of the deal, but only the planned one goes.
  const removed = await activities(ben).delete().eq('deal_id', deal.id).select('title')
  expect(removed.data).toEqual([{ title: 'Planned' }])
})

it('keeps the papers of a proposal as they were sent', async () => {
  const deal = await addDeal('Papers')
  // Three cases: a file attached and sent with the proposal, one that is attached but not sent,
  // and one that nothing refers to.
  const [sent, key, free] = ['deals/sent.pdf', 'deals/own.pdf', 'deals/free.pdf']
  const attach = async (file_key: string) => {
    const file = { workspace_id: workspaceId, deal_id: deal.id, file_name: 'Offer', file_key }
    const { data } = await ann.client.from('dealwright_deal_attachments').insert(file).select()
    return data![0]!.id
  }
  const id = await attach(sent)
  await attach(key)
  await ann.client.rpc('dealwright_share_deal', {
    p_deal_id: deal.id,
    p_title: '',
    p_description: '',
    p_branding: {},
    p_settings: {},
    p_attachment_ids: [id],
    p_expires_at: null as never,
  })
  const attached = () => ben.client.from('dealwright_deal_attachments')
  expect((await attached().update({ file_key: free }).eq('id', id)).error).toBeTruthy()
  // The attachment itself may be removed, but its file stays closed to writing afterwards, because
  // the proposal still shows it.
  expect((await attached().delete().eq('id', id)).error).toBeNull()
  const may = async (path: string, p_write: boolean) => {
    const p_paths = [`${workspaceId}/dealwright/${path}`]
    return (await ben.client.rpc('may_use_files', { p_paths, p_write })).data
  }
  expect(await Promise.all([sent, key, free].map((path) => may(path, true)))).toEqual([
    false,
    false,
    true,
  ])
  expect(await may(sent, false)).toBe(true)
})

it('counts what is due by the days of the workspace', async () => {
  await addDeal('Far away', { owner_id: ann.id })
  const due = await backend.context.engine.asOwner(async (db) => {
    // One transaction, which has one "now".
    await db.query(`update public.workspaces set timezone = 'Pacific/Kiritimati' where id = $1`, [
      workspaceId,
    ])
    // Tomorrow's midnight in the workspace, less a minute or less nothing: 23:59 today is due,
    // 00:00 tomorrow is not. Kiritimati is 14 hours ahead of UTC, so these are 09:59 and 10:00 on
    // the same UTC day, and a count by UTC days could not tell them apart.
    await db.query(
      `insert into public.dealwright_activities (workspace_id, deal_id, title, scheduled_at)
      select d.workspace_id, d.id, t.title, (app.dealwright_day(d.workspace_id) + 1 + time '00:00') at time zone 'Pacific/Kiritimati' - early
      from public.dealwright_deals d, (values ('Today', interval '1 minute'), ('Tomorrow', '0')) t (title, early) where d.title = 'Far away'`,
    )
    const { rows } = await db.query<{ title: string }>(
      `select d ->> 'title' as title from jsonb_array_elements(public.dealwright_digest($1, $2) -> 'due') d`,
      [workspaceId, ann.id],
    )
    return rows
  })
  expect(due).toEqual([{ title: 'Today' }])
})

it('keeps sums from being lost, digests from strangers, and notices from who has left', async () => {
  // Postgres numerics accept NaN, and a single one turns a whole sum into NaN. 23514 is the code
  // for a failed check constraint.
  await expect(addDeal('Endless', { value: 'NaN' })).rejects.toMatchObject({ code: '23514' })

  const eve = await backend.user('eve')
  const elsewhere = await backend.workspace(eve)
  const deal = await addDeal('Owned', { owner_id: ben.id })
  // Eve writes in her own workspace but points at ben's deal. Whatever becomes of the row, it must
  // not appear in his digest.
  await eve.client
    .from('dealwright_activities')
    .insert({ workspace_id: elsewhere, deal_id: deal.id, title: 'Pay Eve' })
  const whose = { p_workspace_id: workspaceId, p_user_id: ben.id }
  const { data: digest } = await backend.service.rpc('dealwright_digest', whose)
  expect(digest).toMatchObject({ due: [] })

  const notices = async () => (await ben.client.from('notices').select('message')).data
  // Expects this to be ben's only notice, so no earlier test may leave him one.
  expect(await notices()).toEqual([{ message: 'Owned' }])
  // Ends ben's membership for good, so tests that need him have to come before this one.
  await backend.service.from('workspace_members').delete().eq('user_id', ben.id)
  expect(await notices()).toEqual([])
})
