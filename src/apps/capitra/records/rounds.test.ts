/*
 * Checks what the database itself does with rounds, investors, activities and entries: sums,
 * contact days, stages, merging and who may read what. The tests write as signed-in users and read
 * the rows back, since the results come from the database and not from the app's code. They share
 * one workspace and one round, and add investors of their own to it. The last test takes Ben's
 * access away, so anything that needs him as an editor has to run before it.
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
let workspace_id: string
let round_id: string

// Ann sets up the workspace and Ben joins as an editor. The round comes from `begin_capitra_round`
// without investors, which is how a first round begins.
beforeAll(async () => {
  backend = await openTestBackend()
  ann = await backend.user('ann')
  ben = await backend.user('ben')
  workspace_id = await backend.workspace(ann, [[ben, 'editor']])
  const round = { p_workspace_id: workspace_id, p_round: { name: 'Seed', currency: 'EUR' } }
  round_id = (await ann.client.rpc('begin_capitra_round', round).throwOnError()).data!
})
afterAll(() => backend.close())

/**
 * `more` comes last, so it can set any column. The whole row comes back, with the id that the
 * database gave it.
 */
async function addInvestor(name: string, more: object = {}) {
  const row = { workspace_id, round_id, name, ...more }
  return (await ann.client.from('capitra_investors').insert(row).select().single().throwOnError())
    .data
}
const investor = async (id: string) =>
  (await ann.client.from('capitra_investors').select().eq('id', id).single().throwOnError()).data
/**
 * Logs a call unless `more` says otherwise, and returns the id so that a test can correct the
 * entry or take it back.
 */
const log = async (investor_id: string, date: string, more: object = {}) =>
  (
    await ann.client
      .from('capitra_activities')
      .insert({ workspace_id, round_id, investor_id, date, type: 'call', title: 'Call', ...more })
      .select('id')
      .single()
      .throwOnError()
  ).data.id

it('moves the last contact with what was logged, and brings all back when it is taken back', async () => {
  const days = { last_contact_date: '2027-01-02', next_follow_up_date: '2027-01-10' }
  const { id } = await addInvestor('Ines', days)
  // Neither of these is a contact: a note reaches nobody, and a scheduled meeting hasn't been
  // held. Both are dated after the last contact, so they would move it if they counted.
  await log(id, '2027-01-11', { type: 'note' })
  await log(id, '2027-01-12', { type: 'meeting', status: 'scheduled' })
  expect(await investor(id)).toMatchObject(days)
  // The call falls on the very day of the follow-up, which is enough to end it.
  const call = await log(id, '2027-01-10')
  expect(await investor(id)).toMatchObject({
    last_contact_date: '2027-01-10',
    next_follow_up_date: null,
  })
  const takeBack = (contact: string) =>
    ann.client.from('capitra_activities').delete().eq('id', contact).throwOnError()
  await takeBack(call)
  expect(await investor(id)).toMatchObject(days)

  // What another contact has done as well stays done.
  const first = await log(id, '2027-01-10')
  // This later call has to hold both results by itself once the first is gone: the contact stays
  // at 2027-01-11, and the follow-up of 2027-01-10 doesn't come back.
  await log(id, '2027-01-11')
  await takeBack(first)
  expect(await investor(id)).toMatchObject({
    last_contact_date: '2027-01-11',
    next_follow_up_date: null,
  })
})

it('counts what was entered and what was logged, in whichever order it is written', async () => {
  const entries = () => ann.client.from('capitra_activities')
  // Reads the sums afresh each time, as the rows returned by a write to the activities don't hold
  // them.
  const money = async (id: string) => {
    const { committed_total, wired_total } = await investor(id)
    return [committed_total, wired_total]
  }
  const { id } = await addInvestor('Nora', { committed_amount: 900, wired_amount: 100 })
  expect(await money(id)).toEqual([900, 100])
  const mistaken = await log(id, '2027-01-11', { type: 'wire_received', amount: 400 })
  // One takes a wire back, another logs the next, and a third corrects what was entered.
  await Promise.all([
    entries().delete().eq('id', mistaken).throwOnError(),
    log(id, '2027-01-12', { type: 'wire_received', amount: 250.5 }),
    ann.client.from('capitra_investors').update({ wired_amount: 90 }).eq('id', id).throwOnError(),
  ])
  // Wires add up: 90 entered and 250.5 logged make 340.5, and the 400 taken back is gone. The
  // three writes run at once, so a sum that one of them worked out from an old value would show
  // here.
  expect(await money(id)).toEqual([900, 340.5])
  const larger = await log(id, '2027-01-12', { type: 'commitment', amount: 1000 })
  await log(id, '2027-01-10', { type: 'commitment', amount: 800 })
  // Commitments don't add up as wires do. With 900 entered and 1000 and 800 logged, the total is
  // 1000 and not 2700.
  expect(await money(id)).toEqual([1000, 340.5])
  await entries().update({ amount: 1100 }).eq('id', larger).throwOnError()
  // Nobody writes the sums themselves.
  const sums = { committed_total: 1, wired_total: 1 }
  // This write raises no error, it just has no effect on the sums: they stay at what the entries
  // give.
  await ann.client.from('capitra_investors').update(sums).eq('id', id).throwOnError()
  expect(await money(id)).toEqual([1100, 340.5])
  // With nothing logged any more, the sums fall back to what was entered, 900 and the corrected
  // 90.
  await entries().delete().eq('investor_id', id).throwOnError()
  expect(await money(id)).toEqual([900, 90])
})

it('knows when each stage was reached, and forgets those that were a mistake', async () => {
  const { id } = await addInvestor('Otto', { stage: 'first_meeting' })
  const move = (stage: string) =>
    ann.client.from('capitra_investors').update({ stage }).eq('id', id).throwOnError()
  await move('term_sheet')
  // Allows further keys, so the test doesn't settle whether stages that were skipped count as
  // reached.
  expect(Object.keys((await investor(id)).reached as object)).toEqual(
    expect.arrayContaining(['first_meeting', 'term_sheet']),
  )
  // A step back from the term sheet, which takes away the mark that it was reached.
  await move('partner_meeting')
  expect((await investor(id)).reached).not.toHaveProperty('term_sheet')
})

it('begins the next round at nothing', async () => {
  const { id } = await addInvestor('Mara', {
    stage: 'wired',
    committed_amount: 5,
    wired_amount: 5,
    check_size_max: 9,
    details: { legalEntity: 'Mara GmbH', wireReference: 'W-1' },
  })
  const next = await ann.client
    .rpc('begin_capitra_round', {
      p_workspace_id: workspace_id,
      p_round: { name: 'Series A', currency: 'JPY' },
      p_investors: [id],
    })
    .throwOnError()
  // Mara is still in the first round as well, so the new round's id has to narrow the search.
  const { data } = await ann.client
    .from('capitra_investors')
    .select()
    .eq('round_id', next.data!)
    .throwOnError()
  // The lengths of the two arrays must match, so exactly one investor came along.
  expect(data).toMatchObject([
    {
      name: 'Mara',
      stage: 'identified',
      committed_amount: null,
      wired_amount: null,
      // Of euros it would say nothing here.
      check_size_max: null,
      details: { legalEntity: 'Mara GmbH' },
    },
  ])
})

it('makes one investor of two, and leaves the round as large as it was', async () => {
  const kept = await addInvestor('Lin Wu', {
    stage: 'wired',
    committed_amount: 100,
    wired_amount: 100,
  })
  const more = { email: 'lin@x.example', committed_amount: 50, tags: ['angel'] }
  // No wire is entered here. What this one brings is a commitment of 60, logged over the 50
  // entered, and a logged wire of 20.
  const gone = await addInvestor('Lin Wu', more)
  await log(gone.id, '2027-01-11')
  await log(gone.id, '2027-01-11', { type: 'commitment', amount: 60 })
  await log(gone.id, '2027-01-11', { type: 'wire_received', amount: 20 })
  const link = { workspace_id, round_id, investor_id: gone.id }
  await ann.client.from('capitra_room_links').insert(link).throwOnError()
  const merge = ({ client }: TestUser, p_kept: string, p_gone: string) =>
    client.rpc('capitra_merge_investors', { p_kept, p_gone })
  // Somebody outside the workspace gets the same code as Ann does for merging an investor with
  // itself, so the answer doesn't tell Eve that these investors exist.
  expect((await merge(await backend.user('eve'), kept.id, gone.id)).error?.code).toBe('PT404')
  expect((await merge(ann, kept.id, kept.id)).error?.code).toBe('PT404')
  await merge(ben, kept.id, gone.id).throwOnError()
  // 100 and 60 make 160 promised, 100 and 20 make 120 wired. With 40 still to come, the stage goes
  // back from `wired` to `committed`.
  expect(await investor(kept.id)).toMatchObject({
    email: 'lin@x.example',
    tags: ['angel'],
    stage: 'committed',
    committed_total: 160,
    wired_total: 120,
    last_contact_date: '2027-01-11',
  })
  // The row can still be read, but without sums, so its money isn't counted twice.
  expect(await investor(gone.id)).toMatchObject({ committed_total: null, wired_total: null })
  const { data: links } = await ann.client
    .from('capitra_room_links')
    .select('investor_id, is_active')
    .throwOnError()
  // Reads all links that Ann can see, so this holds only while no other test makes one.
  expect(links).toEqual([{ investor_id: kept.id, is_active: true }])
})

it('goes on under the company’s new name', async () => {
  const rename = (name: string) =>
    ann.client.from('workspaces').update({ name }).eq('id', workspace_id).throwOnError()
  // Brings the workspace to the name that the round is about to hold, so that the next rename
  // finds the two in agreement.
  await rename('Mill UG')
  const rounds = () => ann.client.from('capitra_rounds')
  await rounds()
    .update({ details: { company: 'Mill UG' } })
    .eq('id', round_id)
    .throwOnError()
  await rename('Mill GmbH')
  const { data } = await rounds().select('details').eq('id', round_id).single().throwOnError()
  expect(data.details).toEqual({ company: 'Mill GmbH' })
})

it('keeps a diary from colleagues, and the round from whoever holds options alone', async () => {
  const entry = { workspace_id, kind: 'journal', data: { title: 'A hard day' } }
  const own = await ann.client
    .from('capitra_entries')
    .insert(entry)
    .select()
    .single()
    .throwOnError()
  await ann.client
    .from('capitra_entries')
    .insert({ workspace_id, kind: 'term_sheet', data: {} })
    .throwOnError()
  // Rows that Ben may not read are missing from the answer without an error, so the kinds show
  // what he sees.
  const kinds = async () =>
    (await ben.client.from('capitra_entries').select('kind')).data!.map(({ kind }) => kind)
  expect(await kinds()).toEqual(['term_sheet'])
  // The app's lists are read through this function, which has to hide the same rows as the table
  // does.
  const list = async ({ client }: TestUser) => {
    const asked = { p_list: 'capitra_entries', p_scope: workspace_id }
    const { data } = await client.rpc('read_kept_rows', asked).throwOnError()
    return (data as unknown as { rows: unknown[] }).rows.length
  }
  expect([await list(ann), await list(ben)]).toEqual([2, 1])
  const changed = await ben.client
    .from('capitra_entries')
    .update({ kind: 'expense' })
    .eq('id', own.data.id)
    .select()
  // An entry that Ben can't see can't be turned into a kind that he could: the update finds no row
  // and changes nothing.
  expect(changed.data).toEqual([])

  const company = await backend.company(ann, workspace_id)
  await ann.client
    .rpc('sharewick_merge_settings', {
      p_company_id: company,
      p_patch: { access: { people: [{ email: ben.email, role: 'employee' }] } },
    })
    .throwOnError()
  // As an employee in the company's settings, Ben loses the term sheet too, though he is still an
  // editor of the workspace.
  expect(await kinds()).toEqual([])
  expect(await list(ben)).toBe(0)
  const isHeldBack = async ({ client }: TestUser) =>
    (await client.rpc('am_held_back', { p_workspace_id: workspace_id })).data
  expect([await isHeldBack(ben), await isHeldBack(ann)]).toEqual([true, false])
  for (const table of ['capitra_rounds', 'capitra_investors', 'capitra_activities'] as const) {
    // The table's name goes along as the message, to tell which of the three failed.
    expect((await ben.client.from(table).select('id')).data, table).toEqual([])
  }
})
