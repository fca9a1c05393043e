/*
 * Tests the rules that the database keeps for deals, stages, contacts, merges and rows written
 * offline, by acting as signed-in users on a test backend. One user, workspace and pipeline are
 * made at the start and shared by all tests, which add to them and don't clear up, so each test
 * looks at its own rows by id or counts on nothing else being there. The last test also runs the
 * import of `dealActions` against a list in memory.
 */
import { randomUUID } from 'node:crypto'
import { afterAll, beforeAll, expect, it } from 'vitest'
import type { NewRow, RowChange } from '#core/data/client.ts'
import {
  openTestBackend,
  type TestBackend,
  type TestUser,
} from '../../../../tests/ground/backend.ts'
import type { ChangingRows } from './crm.ts'
import { dealActions } from './dealActions.ts'
import { customValueId } from './importedIds.ts'
import type { DealRow } from './rows.ts'

let backend: TestBackend
let ann: TestUser
let workspaceId: string
let pipelineId: string
/**
 * The id of each stage by its name, as they were at the start. Stages that a test adds aren't in
 * here.
 */
const stageIds: Record<string, string> = {}

// `dealwright_begin` has to run first, as it makes the stages that are read next. Any of them can
// give the pipeline's id, since a new workspace has one pipeline.
beforeAll(async () => {
  backend = await openTestBackend()
  ann = await backend.user('ann')
  workspaceId = await backend.workspace(ann)
  await ann.client.rpc('dealwright_begin', { p_workspace_id: workspaceId }).throwOnError()
  const { data } = await ann.client.from('dealwright_stages').select().throwOnError()
  for (const { id, name, pipeline_id } of data) {
    stageIds[name] = id
    pipelineId = pipeline_id
  }
})
afterAll(() => backend.close())

/**
 * Puts a deal into the stage Lead unless `more` names another; `more` is spread last, so it wins.
 * Gives back the row as stored, with what the database filled in.
 */
const addDeal = async (title: string, more: Partial<NewRow<'dealwright_deals'>> = {}) => {
  const place = { workspace_id: workspaceId, pipeline_id: pipelineId, stage_id: stageIds.Lead! }
  const table = ann.client.from('dealwright_deals')
  return (
    await table
      .insert({ ...place, title, ...more })
      .select()
      .single()
      .throwOnError()
  ).data
}
const dealOf = async (id: string) =>
  (await ann.client.from('dealwright_deals').select().eq('id', id).single().throwOnError()).data
/**
 * Reads the row again after the update, so the tests see what the database changed along with the
 * given fields.
 */
const change = async (id: string, fields: RowChange<'dealwright_deals'>) => {
  await ann.client.from('dealwright_deals').update(fields).eq('id', id).throwOnError()
  return dealOf(id)
}
const addContact = async (name: string, email: string) =>
  (
    await ann.client
      .from('dealwright_contacts')
      .insert({ workspace_id: workspaceId, name, email })
      .select()
      .single()
      .throwOnError()
  ).data

it('wins whatever comes into the last stage, and gives back what was true before', async () => {
  // Starts from Proposal with 30, two values that differ from those of a won deal, so that it
  // shows whether they are remembered.
  const { id } = await addDeal('Roof', { probability: 30, stage_id: stageIds.Proposal! })
  expect(await change(id, { stage_id: stageIds.Won! })).toMatchObject({
    outcome: 'won',
    probability: 100,
    closed_stage_id: stageIds.Proposal,
    closed_probability: 30,
  })
  // Lost after all, by somebody without a connection, who gives no reason.
  await change(id, { outcome_reason: 'Strong relationship' })
  // The reason written while the deal was won mustn't stay as the reason for losing it, so null is
  // expected though the change says nothing about it.
  const lost = { outcome: 'lost', outcome_reason: null, probability: 0 }
  expect(await change(id, { outcome: 'lost' })).toMatchObject({
    ...lost,
    stage_id: stageIds.Proposal,
  })
  const open = { outcome: 'open', probability: 30, stage_id: stageIds.Proposal, closed_at: null }
  // Read before the deal is opened again, which empties `closed_at` and moves its value to
  // `former_closed_at`.
  const { closed_at: former_closed_at } = await dealOf(id)
  expect(await change(id, { outcome: 'open' })).toMatchObject({ ...open, former_closed_at })

  expect(await addDeal('Came won', { stage_id: stageIds.Won! })).toMatchObject({ outcome: 'won' })
  // The same stage with `is_imported` stays open: only a deal that isn't from a file is won by
  // where it stands.
  const imported = { stage_id: stageIds.Won!, is_imported: true }
  expect(await addDeal('From a file', imported)).toMatchObject({ outcome: 'open' })
})

it('puts new stages before the last one, and takes deals for a stage that is gone', async () => {
  // Both new stages ask for position 9, so their place before Won is the database's doing.
  const add = (name: string) =>
    ann.client
      .from('dealwright_stages')
      .insert({ workspace_id: workspaceId, pipeline_id: pipelineId, name, position: 9 })
      .select()
      .single()
      .throwOnError()
  // The awaits inside the list run one after the other, so Pilot is made before Review, and the
  // order expected below relies on it.
  const [{ data: pilot }, { data: review }] = [await add('Pilot'), await add('Review')]
  const order = ann.client.from('dealwright_stages').select('name').order('position')
  expect((await order).data!.map(({ name }) => name).slice(-4)).toEqual([
    'Negotiation',
    'Pilot',
    'Review',
    'Won',
  ])
  const replace = (p_stage_id: string, p_target_id: string) =>
    ann.client.rpc('dealwright_delete_stage', { p_stage_id, p_target_id }).throwOnError()
  // Pilot gives way to Review and Review to Proposal, a chain of two. The deal written afterwards
  // still names Pilot and must follow the chain to its end.
  await replace(pilot.id, review.id)
  await replace(review.id, stageIds.Proposal!)
  const written = await addDeal('Written on the train', { stage_id: pilot.id })
  expect(written.stage_id).toBe(stageIds.Proposal)
})

it('gives a contact the deals that carry their address, whichever came first', async () => {
  // Capitals and a space at the end differ from the contact's address on purpose: the two must
  // still find each other. The deal is made first and linked when the contact arrives.
  const early = await addDeal('Before its contact', { contact_email: 'Ida@Mill.example ' })
  const ida = await addContact('Ida', 'ida@mill.example')
  expect((await dealOf(early.id)).contact_id).toBe(ida.id)

  // Deleted and brought in again, she is another row.
  const gone = { deleted_at: new Date().toISOString() }
  await ann.client.from('dealwright_contacts').update(gone).eq('id', ida.id).throwOnError()
  // The deal pointed to the deleted row, and must move to the new one with the same address.
  const again = await addContact('Ida', 'ida@mill.example')
  expect((await dealOf(early.id)).contact_id).toBe(again.id)

  // A contact with this address in somebody else's workspace must not draw the deal to itself.
  const stranger = await backend.user('eve')
  const elsewhere = await backend.workspace(stranger)
  const alike = { workspace_id: elsewhere, name: 'Ida', email: 'ida@mill.example' }
  await stranger.client.from('dealwright_contacts').insert(alike).throwOnError()
  expect((await dealOf(early.id)).contact_id).toBe(again.id)
})

it('takes merges back, but for what was changed since', async () => {
  const [ida, eda] = [
    await addContact('Ida M', 'i@m.example'),
    await addContact('Eda M', 'e@m.example'),
  ]
  // The two deals differ in value, contact and company, so each of the three merges has something
  // to change and to give back.
  const [one, two] = [
    await addDeal('Barn', { value: 10, contact_id: ida.id, company_name: 'Mill' }),
    await addDeal('The barn', { value: 20, contact_id: eda.id, company_name: 'Mill Ltd' }),
  ]
  const note = { workspace_id: workspaceId, deal_id: two.id, title: 'Called' }
  await ann.client.from('dealwright_activities').insert(note).throwOnError()
  const about = { workspace_id: workspaceId, deal_id: two.id, content: 'Nice' }
  await ann.client.from('dealwright_deal_comments').insert(about).throwOnError()
  // A picture of all that the merges may touch, to compare before and after. Deals and contacts
  // are sorted by id, since a database promises no order without it.
  const state = async () => {
    const tables = await Promise.all([
      ann.client
        .from('dealwright_deals')
        .select('id, value, contact_id, contact_name, company_name, deleted_at, merged_into')
        .in('id', [one.id, two.id])
        .order('id'),
      ann.client
        .from('dealwright_contacts')
        .select('id, name, email, deleted_at, merged_into')
        .in('id', [ida.id, eda.id])
        .order('id'),
      ann.client
        .from('dealwright_activities')
        .select('deal_id, title')
        .in('deal_id', [one.id, two.id]),
      ann.client
        .from('dealwright_deal_comments')
        .select('deal_id, content')
        .in('deal_id', [one.id, two.id]),
    ])
    return tables.map(({ data }) => data)
  }
  const before = await state()
  // Newest first, so the first entry is the last merge made. The undoing below relies on this.
  const merges = () =>
    ann.client.from('dealwright_merges').select().order('created_at', { ascending: false })
  const undo = (p_merge_id: string, who = ann) =>
    who.client.rpc('dealwright_undo_merge', { p_merge_id })

  // The first deal takes over the value 20 of the second, where it had 10 itself.
  const deals = { p_primary_id: one.id, p_duplicate_ids: [two.id], p_fields: { value: 20 } }
  const contacts = { p_primary_id: ida.id, p_duplicate_ids: [eda.id] }
  const firm = { p_workspace_id: workspaceId, p_name: 'Mill', p_company_id: 'mill' }
  await ann.client
    .rpc('dealwright_merge_companies', { ...firm, p_duplicate_names: ['Mill Ltd'] })
    .throwOnError()
  await ann.client.rpc('dealwright_merge_contacts', contacts).throwOnError()
  await ann.client.rpc('dealwright_merge_deals', deals).throwOnError()
  // Makes sure that the merges did something, or the comparison after undoing them would prove
  // nothing.
  expect(await state()).not.toEqual(before)

  const made = (await merges()).data!
  // Made in the order companies, contacts, deals, and so listed the other way round. `former`
  // holds the names of what was merged away.
  expect(made.map(({ kind, former }) => [kind, former])).toEqual([
    ['deals', ['The barn']],
    ['contacts', ['Eda M']],
    ['companies', ['Mill Ltd']],
  ])
  // A user with a workspace of their own, but no part in this one, gets an error.
  const eve = await backend.user('mallory')
  await backend.workspace(eve)
  expect((await undo(made[0]!.id, eve)).error).toBeTruthy()
  // One after the other and from the newest on, because the later merges were made on top of the
  // earlier ones.
  for (const { id } of made) expect((await undo(id)).error).toBeNull()
  expect(await state()).toEqual(before)
  // A merge that was taken back can't be taken back again.
  expect((await undo(made[0]!.id)).error).toBeTruthy()

  await ann.client.rpc('dealwright_merge_deals', deals).throwOnError()
  // Changed after the merge had set it to 20. Undoing must keep this 99 rather than bring back the
  // 10, while the second deal returns with its 20.
  await change(one.id, { value: 99 })
  await undo((await merges()).data![0]!.id).throwOnError()
  expect([(await dealOf(one.id)).value, (await dealOf(two.id)).value]).toEqual([99, 20])

  // Two merges in a row come apart from the last one on, or the first deal would go on as part of the third.
  const three = await addDeal('A third barn')
  const last = async () => (await merges()).data![0]!.id
  await ann.client.rpc('dealwright_merge_deals', deals).throwOnError()
  const first = await last()
  // The first deal, which has already taken in the second, now goes into the third.
  const further = { p_primary_id: three.id, p_duplicate_ids: [one.id] }
  await ann.client.rpc('dealwright_merge_deals', further).throwOnError()
  // The earlier merge is refused while the later one stands, and the message names the deal that
  // stands in the way. Once the later one is undone, the same call goes through.
  expect((await undo(first)).error?.message).toContain('“A third barn”')
  await undo(await last()).throwOnError()
  await undo(first).throwOnError()
  expect(await dealOf(two.id)).toMatchObject({ deleted_at: null, merged_into: null })
})

it('keeps comments and own fields that were written without a connection', async () => {
  const { id: deal_id } = await addDeal('Offline')
  const { data: field } = await ann.client
    .from('dealwright_custom_fields')
    .insert({ workspace_id: workspaceId, name: 'Size' })
    .select()
    .single()
    .throwOnError()
  // Sends one added row the way a kept list does, each time with a new change id, so that no two
  // calls count as the same change.
  const store = (p_list: string, row: object) =>
    ann.client
      .rpc('change_kept_rows', {
        p_list,
        p_scope: workspaceId,
        p_change_id: randomUUID(),
        p_change: { added: [row] } as never,
        p_author: ann.id,
      })
      .throwOnError()
  await store('dealwright_deal_comments', { id: randomUUID(), deal_id, content: 'Later' })
  // Two devices that fill in one field write one value.
  for (const value of ['L', 'M']) {
    // Each round brings another random id, as two devices would.
    await store('dealwright_deal_custom_values', {
      id: randomUUID(),
      deal_id,
      field_id: field.id,
      value,
    })
  }
  const { data: said } = await ann.client
    .from('dealwright_deal_comments')
    .select()
    .eq('deal_id', deal_id)
  // The row sent had no author; `user_id` comes from `p_author`.
  expect(said).toMatchObject([{ content: 'Later', user_id: ann.id }])
  const { data: values } = await ann.client
    .from('dealwright_deal_custom_values')
    .select()
    .eq('deal_id', deal_id)
  // One row is left of the two: the first value stays, and its random id was replaced by the one
  // made from deal and field. This also holds `customValueId` to what the database works out.
  expect(values).toMatchObject([{ id: customValueId(deal_id, field.id), value: 'L' }])
})

it('tells a new owner once of all deals, and puts a long file in its order', async () => {
  const ben = await backend.user('ben')
  // Ben must be a member before deals can be his, and the service client puts him in.
  await backend.service
    .from('workspace_members')
    .insert({ workspace_id: workspaceId, user_id: ben.id, role: 'editor' })
    .throwOnError()
  // All three get their owner in one update, so that a single notice with the number 3 is expected
  // instead of three.
  const given = [await addDeal('One'), await addDeal('Two'), await addDeal('Three')]
  const ids = given.map(({ id }) => id)
  await ann.client
    .from('dealwright_deals')
    .update({ owner_id: ben.id })
    .in('id', ids)
    .throwOnError()
  const { data: told } = await ben.client.from('notices').select('title').eq('event', 'assigned')
  expect(told).toEqual([{ title: '3 deals are yours now' }])

  const added: DealRow[] = []
  const deals: ChangingRows<DealRow> = {
    rows: [],
    // Stands in for the kept list: it collects what would be added and reports it as stored at
    // once, so nothing of the import reaches the database.
    change: (change) => {
      added.push(...(change.added ?? []))
      return { undo: () => undefined, stored: Promise.resolve() }
    },
  }
  // Contacts and activities share the collecting `change`, so a row added to either would show up
  // among the deals and fail the comparison below.
  const { importDeals } = dealActions({
    workspaceId,
    userId: ann.id,
    currency: 'EUR',
    deals,
    contacts: { rows: [], change: deals.change as never },
    activities: { rows: [], change: deals.change as never },
    stages: [],
    visibleContacts: [],
  })
  // The title of each row is its number in the file, '0' to '1001', so the order can be read from
  // the titles.
  const rows = Array.from({ length: 1002 }, (_, n) => ({
    key: String(n),
    values: { title: String(n), stageId: '' },
  }))
  await importDeals(rows)
  expect(added.toSorted((a, b) => a.position - b.position).map(({ title }) => title)).toEqual(
    rows.map(({ key }) => key),
  )
  // Sorting keeps equal positions in the order they were added, which could hide a tie above. A
  // set of 1002 rules that out.
  expect(new Set(added.map(({ position }) => position)).size).toBe(1002)
})
