/*
 * Checks what the database does by itself when deals, holdings, activities and people change. One
 * backend is opened for all tests, with one workspace that belongs to ann and that ben may edit.
 * The helpers write through a user's own client, and the expectations read the rows back. The
 * tests share that state and depend on their order: time zones, deals and a deleted stage stay
 * behind, and the last test ends ben's membership.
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
/**
 * Spelt like the column, so that it goes into inserted rows by shorthand.
 */
let workspace_id: string

// The users have to exist before the workspace, which is made with both of them.
beforeAll(async () => {
  backend = await openTestBackend()
  ann = await backend.user('ann')
  ben = await backend.user('ben')
  workspace_id = await backend.workspace(ann, [[ben, 'editor']])
})
afterAll(() => backend.close())

/**
 * `more` is spread last, so a test can set any further column or override the title. The row comes
 * back as the database stored it, and a refused insert throws.
 */
async function addDeal(title: string, more: object = {}, who = ann) {
  const row = { workspace_id, title, ...more }
  return (await who.client.from('purselo_deals').insert(row).select().single().throwOnError()).data
}
/**
 * An update that reaches no row throws here too, because `single()` demands exactly one. Expected
 * refusals are therefore written out in the tests with the bare client.
 */
const change = async (id: string, changed: object, who = ann) =>
  (
    await who.client
      .from('purselo_deals')
      .update(changed)
      .eq('id', id)
      .select()
      .single()
      .throwOnError()
  ).data
/** As if time had passed: nothing follows from it. */
const aged = (sql: string) =>
  backend.context.engine.asOwner((db) =>
    db.exec(
      `set session_replication_role = replica; ${sql}; set session_replication_role = origin`,
    ),
  )
/**
 * Reads as ann whoever made the change, and throws on an error, so an empty list means that there
 * is no holding.
 */
const holdings = async (deal_id: string) =>
  (await ann.client.from('purselo_holdings').select().eq('deal_id', deal_id).throwOnError()).data!

it('makes one holding of an investment, however many press, and takes it back unless somebody wrote in it', async () => {
  const { id } = await addDeal('Acme Seed', { check_size: 2_000_000, company_name: 'Acme' })
  const invest = { outcome: 'invested', outcome_reason: 'Strong team' }
  // Both users decide at the same time, and both requests must have ended before the holdings are
  // counted.
  await Promise.all([change(id, invest), change(id, invest, ben)])
  // Matching against an array checks its length too, so a second holding would fail here.
  expect(await holdings(id)).toMatchObject([
    { company_name: 'Acme', invested_amount: 2_000_000, round_type: 'Seed' },
  ])
  // Only the outcome is sent; the database clears the closing time and the reason itself.
  expect(await change(id, { outcome: 'active' })).toMatchObject({
    closed_at: null,
    outcome_reason: null,
  })
  // Nobody had written in this holding, so reopening the deal removes it.
  expect(await holdings(id)).toEqual([])

  await change(id, invest)
  // As long as the holding is untouched, its amount follows the deal's check.
  await change(id, { check_size: 2_500_000 })
  expect(await holdings(id)).toMatchObject([{ invested_amount: 2_500_000 }])
  // From here on the holding carries ben's own figures, which neither a new check nor a reopened
  // deal may overwrite or remove.
  await ben.client
    .from('purselo_holdings')
    .update({ ownership_pct: 8, invested_amount: 2_400_000 })
    .eq('deal_id', id)
  await change(id, { check_size: 3_000_000 })
  await change(id, { outcome: 'active' })
  // Investing again has to find the holding that was kept: a second row would fail the next
  // expectation, and so would an amount of 3,000,000.
  await change(id, invest)
  expect(await holdings(id)).toMatchObject([{ ownership_pct: 8, invested_amount: 2_400_000 }])
})

it('leaves what an exit brought when the deal’s check is corrected', async () => {
  const { id } = await addDeal('Hotel', { check_size: 2e6, outcome: 'invested' })
  const sold = { status: 'exited', exited_on: '2027-01-01', moic: 1.5 }
  await ann.client.from('purselo_holdings').update(sold).eq('deal_id', id).throwOnError()
  await change(id, { check_size: 1e6 })
  // 1.5 times 2,000,000 is 3,000,000 of proceeds. Those stay fixed when the check is halved, so
  // the multiple becomes 3,000,000 / 1,000,000 = 3.
  expect(await holdings(id)).toMatchObject([{ invested_amount: 1e6, moic: 3 }])
  // No multiple can be worked out on a check of 0. The proceeds must survive this step, so that
  // the next correction arrives at 3 again.
  await change(id, { check_size: 0 })
  await change(id, { check_size: 1e6 })
  expect(await holdings(id)).toMatchObject([{ invested_amount: 1e6, moic: 3 }])
})

it('keeps a holding that was deleted and came back, with what was reported', async () => {
  const { id } = await addDeal('Golf', { check_size: 1e6, outcome: 'invested' })
  // `written_at` is split off so that the later insert brings back the rest of the row, with its
  // id, but not this column.
  const [{ written_at, ...holding }] = (await holdings(id)) as [
    Awaited<ReturnType<typeof holdings>>[0],
  ]
  expect(written_at).toBeNull()
  // The report points at the holding by an id inside its data, which is why the holding must
  // return under the same id.
  const data = { portfolio_id: holding.id, period: '2026-Q1', metric_name: 'MRR', metric_value: 1 }
  const report = await ann.client
    .from('purselo_entries')
    .insert({ workspace_id, kind: 'report', data })
    .select()
    .single()
    .throwOnError()
  // Makes the report look long untouched. Through an ordinary update `updated_at` could be stamped
  // afresh; `aged` runs with ordinary triggers switched off.
  await aged(
    `update public.purselo_entries set updated_at = now() - interval '90 days' where id = '${report.data.id}'`,
  )
  const reports = async () =>
    (await ann.client.from('purselo_entries').select().eq('id', report.data.id)).data
  const morning = () =>
    backend.service.rpc('purselo_morning', { p_workspace_id: workspace_id }).throwOnError()
  await ann.client.from('purselo_holdings').delete().eq('id', holding.id).throwOnError()
  // The morning run meets a report whose holding is gone at this moment, and must leave it alone.
  await morning()
  expect(await reports()).toHaveLength(1)
  await ann.client.from('purselo_holdings').insert(holding).throwOnError()
  await ann.client.from('purselo_entries').delete().eq('id', report.data.id).throwOnError()

  // Whatever was written in it is still there once the investment is taken back, and follows corrections.
  await change(id, { outcome: 'active' })
  // The deal is open again, yet its new check still reaches the holding that was kept. In the
  // first test the amount stayed, because ben had set it himself.
  await change(id, { check_size: 2e6 })
  expect(await holdings(id)).toMatchObject([{ invested_amount: 2e6 }])
})

it('stamps who decided in the committee, whatever name is sent', async () => {
  // Ben claims that ann decided, and on a day long past.
  const forged = { ic_status: 'approved', ic_decided_by: ann.id, ic_decided_at: '2020-01-01' }
  const { id, ic_decided_by } = await addDeal('Borealis', forged, ben)
  expect(ic_decided_by).toBe(ben.id)
  // Sending a name without a new status does not hand the decision to somebody else.
  expect(await change(id, { ic_decided_by: ann.id }, ben)).toMatchObject({ ic_decided_by: ben.id })
  const decided = await change(id, { ic_status: 'rejected' })
  expect(decided.ic_decided_by).toBe(ann.id)
  expect(decided.ic_decided_at! > '2027').toBe(true)
  const { data } = await ben.client.from('purselo_activities').select().eq('deal_id', id)
  // One entry stands in the log, for the change to 'rejected'. The status that the deal was
  // inserted with left none.
  expect(data).toMatchObject([{ title: 'Committee: rejected', created_by: ann.id }])
  const log = ben.client.from('purselo_activities')
  // 42501 is the PostgreSQL code for insufficient privilege: a committee entry can be neither
  // reworded nor deleted by ben, though he is an editor.
  for (const forging of [log.update({ title: 'Committee: approved' }), log.delete()]) {
    expect((await forging.eq('deal_id', id)).error).toMatchObject({ code: '42501' })
  }
})

it('counts the days in a stage from the move, logs each, and forgives a slip of the hand', async () => {
  // The zone belongs to the workspace and outlasts this test, so tests that depend on the day set
  // it again.
  const live = (timezone: string) =>
    ann.client.from('workspaces').update({ timezone }).eq('id', workspace_id).throwOnError()
  // Where it is always a day earlier than there.
  await live('Pacific/Pago_Pago')
  const { id, stage_since } = await addDeal('Cirrus', { stage_id: 'screening' })
  await live('Pacific/Apia')
  // The two zones lie 24 hours apart, so the move falls on a later day without any waiting.
  expect((await change(id, { stage_id: 'diligence' })).stage_since > stage_since).toBe(true)
  // Going straight back restores the day on which the earlier stay in the stage began, as if the
  // deal had not left.
  expect(await change(id, { stage_id: 'screening' })).toMatchObject({ stage_since })
  // An unknown stage is not refused: the deal lands in 'sourced'.
  expect(await change(id, { stage_id: 'no-such-stage' })).toMatchObject({ stage_id: 'sourced' })
  const { data } = await ann.client
    .from('purselo_activities')
    .select('title')
    .eq('deal_id', id)
    .order('created_at')
  expect(data!.map(({ title }) => title)).toEqual([
    'Screening → Due Diligence',
    'Due Diligence → Screening',
    'Screening → Sourced',
  ])
  const times = await ann.client.rpc('purselo_stage_times', { p_workspace_id: workspace_id })
  // Three moves were logged, but the detour to diligence and back does not count. What remains is
  // one move out of 'screening' after one day.
  expect(times.data).toMatchObject([{ stage_id: 'screening', moves: 1, days: 1 }])
})

it('takes up a deal again without the weeks in which it was lost, and forgives a slip there, too', async () => {
  await ann.client.from('workspaces').update({ timezone: 'UTC' }).eq('id', workspace_id)
  const { id } = await addDeal('Echo', { check_size: 1e6, company_name: 'Unknown' })
  const invested = { outcome: 'invested', outcome_reason: null }
  await change(id, invested)
  // Forty days ago it came in, and thirty days ago it was decided.
  await aged(
    `update public.purselo_deals set stage_since = stage_since - 40, closed_at = closed_at - interval '30 days' where id = '${id}';
    update public.purselo_activities set scheduled_at = scheduled_at - interval '30 days' where deal_id = '${id}'`,
  )
  // Reads the aged row back by way of a harmless change. The new title matters further down, where
  // the holding is named after it.
  const before = await change(id, { title: 'Echo Seed' })
  const again = await change(id, { outcome: 'active', outcome_reason: null })
  // The 30 days in which the deal was closed are added to `stage_since`. It had come in 40 days
  // ago, so 10 days in the stage remain. `864e5` is a day in milliseconds.
  expect(Date.parse(again.stage_since) - Date.parse(before.stage_since)).toBe(30 * 864e5)
  // Deciding the same again at once brings back both former dates, so reopening by mistake costs
  // nothing.
  expect(await change(id, invested)).toMatchObject({
    closed_at: before.closed_at,
    stage_since: before.stage_since,
  })
  // The deal's company is called 'Unknown', so the holding takes the deal's title instead. Its day
  // is that of the first decision, and the workspace is set to UTC so that the first ten
  // characters of the timestamp are that day.
  expect(await holdings(id)).toMatchObject([
    { company_name: 'Echo Seed', invested_at: before.closed_at!.slice(0, 10) },
  ])
})

it('lets nobody make a decision of a colleague’s note', async () => {
  const { id } = await addDeal('Foxtrot')
  const note = { workspace_id, deal_id: id, title: 'Lunch' }
  const { data } = await ann.client.from('purselo_activities').insert(note).select().single()
  const forged = { type: 'ic_presentation', details: { committee: 'approved' } }
  const log = () => ben.client.from('purselo_activities')
  // Tries both ways to a false decision: turning ann's note into one, and inserting a new one.
  for (const forging of [
    log().update(forged).eq('id', data!.id),
    log().insert({ ...note, ...forged }),
  ]) {
    expect((await forging).error).toMatchObject({ code: '42501' })
  }
})

it('keeps deals and people with a company that gets another name, and last contacts with what was logged', async () => {
  const db = ann.client
  const company = await db
    .from('purselo_companies')
    .insert({ workspace_id, name: 'Old' })
    .select()
    .single()
    .throwOnError()
  const company_id = company.data.id
  const { id } = await addDeal('Round', { company_id, company_name: 'Typed' })
  const person = await db
    .from('purselo_people')
    .insert({ workspace_id, name: 'Ines', company_id })
    .select()
    .single()
    .throwOnError()
  await db.from('purselo_companies').update({ name: 'New' }).eq('id', company_id).throwOnError()
  // The probability is changed merely to read the deal back. Its name has followed the company,
  // though 'Typed' was sent when it was added.
  expect(await change(id, { probability: 20 })).toMatchObject({ company_name: 'New' })

  const call = { workspace_id, person_id: person.data.id, type: 'call', title: 'Call' }
  const logged = await db
    .from('purselo_activities')
    .insert({ ...call, scheduled_at: '2026-12-01T10:00:00Z' })
    .select()
    .single()
    .throwOnError()
  const ines = async () =>
    (await db.from('purselo_people').select().eq('id', person.data.id).single().throwOnError()).data
  // The contact dates from the time for which the call was logged, not from the moment of logging.
  expect(await ines()).toMatchObject({
    company_name: 'New',
    last_contacted: '2026-12-01T10:00:00+00:00',
  })
  await db.from('purselo_activities').delete().eq('id', logged.data.id).throwOnError()
  // That call was the only contact, so without it there is none.
  expect((await ines()).last_contacted).toBeNull()
})

it('refuses a viewer, a stage with deals, and a deal that is carried into another workspace', async () => {
  const cat = await backend.user('cat')
  await backend.service
    .from('workspace_members')
    .insert({ workspace_id, user_id: cat.id, role: 'viewer' })
    .throwOnError()
  const { id } = await addDeal('Delta', { stage_id: 'meeting' })
  const moved = await cat.client
    .from('purselo_deals')
    .update({ stage_id: 'closed' })
    .eq('id', id)
    .select()
  // A viewer's update raises no error; it just reaches no row.
  expect(moved.data).toEqual([])
  // Ben may write in both workspaces, and the move is refused all the same.
  const carried = await ben.client
    .from('purselo_deals')
    .update({ workspace_id: await backend.workspace(ben) })
    .eq('id', id)
  expect(carried.error).toMatchObject({ code: '42501' })
  // 'meeting' holds Delta and 'sourced' holds earlier deals such as Cirrus. 'closed' is refused as
  // well, although no test has put a deal there.
  for (const key of ['meeting', 'sourced', 'closed']) {
    const removed = await ann.client.from('purselo_stages').delete().eq('key', key)
    expect(removed.error, key).toMatchObject({ code: 'PT409' })
  }
  // An empty stage may go. It stays deleted for the tests that follow.
  const free = await ann.client.from('purselo_stages').delete().eq('key', 'committee').select()
  expect(free.data).toHaveLength(1)
})

it('counts a planned meeting as a contact once it has taken place', async () => {
  const person = { workspace_id, name: 'Omar' }
  const omar = await ann.client.from('purselo_people').insert(person).select().single()
  const lastContact = async () => {
    const { data } = await ann.client.from('purselo_people').select().eq('id', omar.data!.id)
    return data![0]!.last_contacted
  }
  await ann.client
    .from('purselo_activities')
    .insert({
      workspace_id,
      person_id: omar.data!.id,
      type: 'meeting',
      title: 'Lunch',
      scheduled_at: new Date(Date.now() + 864e5).toISOString(),
    })
    .throwOnError()
  expect(await lastContact()).toBeNull()
  // Turns tomorrow's meeting into yesterday's without setting off what an ordinary change would,
  // so that the morning run has to notice it.
  await aged(
    `update public.purselo_activities set scheduled_at = scheduled_at - interval '2 days' where person_id = '${omar.data!.id}'`,
  )
  await backend.service.rpc('purselo_morning', { p_workspace_id: workspace_id }).throwOnError()
  expect(await lastContact()).not.toBeNull()
})

it('tells each morning whoever has a follow-up that day', async () => {
  const today = new Date().toISOString()
  // `today` is taken in UTC, so the workspace has to count its days in UTC as well.
  await ann.client
    .from('workspaces')
    .update({ timezone: 'UTC' })
    .eq('id', workspace_id)
    .throwOnError()
  await ben.client
    .from('purselo_activities')
    .insert([
      { workspace_id, title: 'Call back', follow_up_at: today },
      { workspace_id, title: 'Done already', follow_up_at: today, completed_at: today },
    ])
    .throwOnError()
  await backend.service.rpc('purselo_morning', { p_workspace_id: workspace_id }).throwOnError()
  const heard = async () =>
    (await ben.client.from('notices').select().eq('event', 'follow_up_due')).data
  // The follow-up that was already completed must not appear, which the length of the array
  // checks.
  expect(await heard()).toMatchObject([
    { message: 'Call back', place: 'activities', user_id: ben.id },
  ])

  // Nobody was told on Saturday, when the machine was off, and nobody is told twice.
  const missed = {
    workspace_id,
    title: 'Missed',
    follow_up_at: new Date(Date.now() - 2 * 864e5).toISOString(),
  }
  await ben.client.from('purselo_activities').insert(missed).throwOnError()
  // The second run on the same day must add no further notice.
  for (const _ of [1, 2]) {
    await backend.service.rpc('purselo_morning', { p_workspace_id: workspace_id }).throwOnError()
  }
  // Sorted, because the query asks for no order.
  expect((await heard())!.map(({ message }) => message).sort()).toEqual(['Call back', 'Missed'])

  // What somebody meant to do who has left, an owner hears of.
  const membership = { workspace_id, user_id: ben.id }
  await backend.service.from('workspace_members').delete().match(membership).throwOnError()
  await backend.service.rpc('purselo_morning', { p_workspace_id: workspace_id }).throwOnError()
  const handed = await ann.client.from('notices').select().eq('event', 'follow_up_due')
  // Both open follow-ups reach ann in one notice, with the one due two days earlier first.
  expect(handed.data).toMatchObject([{ message: 'Missed, Call back', user_id: ann.id }])
})
