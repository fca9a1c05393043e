/*
 * Tests the database functions that work on many contracts or on a whole one: import, search, log,
 * drawing up from a template, and signing outside the app. Ann owns the workspace and does most of
 * the work; ben, an editor, shows what stays hidden from others and gives the approvals. Both the
 * workspace and its contents are shared by all tests. The first one expects an empty log and no
 * notices, so it has to stay first, and later ones look up their own contracts by id, title or
 * date.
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

beforeAll(async () => {
  backend = await openTestBackend()
  ann = await backend.user('ann')
  ben = await backend.user('ben')
  workspaceId = await backend.workspace(ann, [[ben, 'editor']])
})
afterAll(() => backend.close())

/**
 * A function because the id is first known once beforeAll has run.
 */
const home = () => ({ p_workspace_id: workspaceId })
/**
 * Imports as ann and answers with the number of contracts added and the titles of rows that differ
 * from what is there.
 */
const bringIn = async (...rows: object[]) =>
  (await ann.client.rpc('pactora_import', { ...home(), p_rows: rows as never }).throwOnError()).data

it('names everybody once, and finds contracts, parties and log by the very signs that were typed', async () => {
  // The first two rows name the same counterparty in different letters. Their titles differ just
  // where a percent sign, read as a wildcard, would match both.
  await bringIn(
    { title: 'Rent 50% off', counterparty: 'Halden Ltd' },
    { title: 'Rent 500', counterparty: 'HALDEN LTD' },
    { title: 'Pay of Fay', counterparty: 'Fay', contract_type: 'employment', value: 81_000 },
  )
  const find = async (who: TestUser, ...p_words: string[]) =>
    (await who.client.rpc('pactora_find', { ...home(), p_words })).data?.map(({ title }) => title)
  // Taken as a wildcard, 50% would find Rent 500 as well. The next search shows that case doesn't
  // count and that one word may fit the party while the other fits the title.
  expect(await find(ann, '50%')).toEqual(['Rent 50% off'])
  expect(await find(ann, 'halden', 'rent')).toHaveLength(2)
  // The contract about pay was imported by ann, so ben finds neither it nor, below, its party or
  // its line in the log.
  expect(await find(ben, 'fay')).toEqual([])

  const people = async (who: TestUser) =>
    (await who.client.rpc('pactora_counterparties', home()).throwOnError()).data
  // Both spellings of Halden make one entry with two contracts.
  expect(await people(ann)).toMatchObject([
    { entries: 2, contracts: 2 },
    { name: 'Fay', entries: 1 },
  ])
  expect(await people(ben)).toHaveLength(1)

  // An import tells nobody, and is noted all the same.
  expect((await ann.client.from('notices').select()).data).toEqual([])
  const log = async (who: TestUser, p_search: string) =>
    (await who.client.rpc('pactora_log', { ...home(), p_search }).throwOnError()).data
  expect(await log(ann, '50%')).toHaveLength(1)
  expect(await log(ben, 'Fay')).toEqual([])
  const { data } = await ben.client.rpc('pactora_log_figures', home()).throwOnError()
  // Three contracts were imported, but ben's figures count two: what he may not see doesn't show
  // even as a number. All of it was done by ann, hence one actor.
  expect(data).toMatchObject({ total: 2, uniqueActors: 1, topTypes: [['created', 2]] })
})

it('knows contracts of a list without numbers again, whatever was put right or renewed since', async () => {
  // The rows have no contract number and share title and dates, so counterparty and value are all
  // that tells them apart.
  const row = (counterparty: string, value: number) => ({
    title: 'Mutual NDA',
    counterparty,
    value,
    effective_date: '2026-01-01',
    expiration_date: '2026-12-31',
  })
  const list = [row('Acme Gmbh', 10), row('Fish & Sons', 10), row('Fish & Sons', 20)]
  expect(await bringIn(...list)).toEqual({ added: 3, differing: [] })
  // The contract gets another title and a later end, and then its party another name. None of this
  // may make the old list look new.
  const { data: contract } = await ann.client
    .from('pactora_contracts')
    .update({ title: 'NDA with Acme', expiration_date: '2027-12-31' })
    .eq('counterparty', 'Acme Gmbh')
    .select('id')
    .single()
    .throwOnError()
  await ann.client
    .from('pactora_parties')
    .update({ name: 'Acme SE', company: 'Acme SE' })
    .eq('contract_id', contract!.id)
    .throwOnError()
  // The row for Acme Gmbh is recognised and reported under the title in the list. The two for Fish
  // & Sons are as they were, so they aren't mentioned. The row for Acme SE counts as new, with its
  // value of 30, although the renamed party has that name now.
  expect(await bringIn(...list, row('Acme SE', 30))).toEqual({
    added: 1,
    differing: ['Mutual NDA'],
  })
})

it('draws up a contract from a template, with the fields of its signers', async () => {
  // The template can't know its signers yet, so its fields name us and client in place of a
  // party's id.
  const field = (recipientId: string) => ({ type: 'formField', attrs: { recipientId } })
  const name = { type: 'variable', attrs: { variableName: 'counterparty' } }
  const content = {
    type: 'doc',
    content: [{ type: 'paragraph', content: [name, field('us'), field('client')] }],
  }
  const { data: template } = await ann.client
    .rpc('pactora_add_template', {
      p_template: { workspace_id: workspaceId, name: 'Deed' },
      p_content: content,
    })
    .throwOnError()
  // The names of the variables are gathered from the content; nobody passes them in.
  expect(template).toMatchObject({ variables: ['counterparty'], version: 1 })
  const { data: contract } = await ann.client
    .rpc('pactora_draw_up', {
      p_contract: { workspace_id: workspaceId, title: 'Deed with Gil' },
      p_parties: [
        { name: 'Ann', email: 'ann@example.com', role: 'our_company' },
        { name: 'Gil', email: 'gil@example.com', company: 'Hart' },
        { name: ' ' },
      ],
      p_template_id: template!.id,
    })
    .throwOnError()
  // The counterparty is the company of the party that isn't marked as our own, not the person's
  // name.
  expect(contract).toMatchObject({ counterparty: 'Hart' })
  const { data: parties } = await ann.client
    .from('pactora_parties')
    .select('id')
    .eq('contract_id', contract!.id)
    .order('sequence')
  const texts = ann.client.from('scrivana_documents').select('id, content, variables')
  const { data: text } = await texts.eq('record_id', contract!.id).single()
  // The parties come in the order of their sequence, ours first. Their ids must have replaced us
  // and client in the content, or the fields would belong to nobody.
  const [us, client] = parties!.map(({ id }) => id)
  expect(JSON.stringify(text?.content)).toContain(us)
  expect(JSON.stringify(text?.content)).toContain(client)
  expect(text?.variables).toMatchObject({ counterparty: 'Hart' })
  const used = ann.client.from('pactora_templates').select('usage_count').eq('id', template!.id)
  // Drawing up one contract counts as one use of the template.
  expect((await used).data).toEqual([{ usage_count: 1 }])
})

it('takes a signature on paper with its scan, and closes with the last one', async () => {
  const { data: contract } = await ann.client
    .rpc('pactora_draw_up', {
      p_contract: { workspace_id: workspaceId, title: 'On paper' },
      p_parties: [{ name: 'Ann' }, { name: 'Gil' }],
    })
    .throwOnError()
  const p_contract_id = contract!.id
  const { data: parties } = await ann.client
    .from('pactora_parties')
    .select('id')
    .eq('contract_id', p_contract_id)
    .order('sequence')
  const ids = parties!.map(({ id }) => id)
  // The kind is part of the key, so the two scans of this test don't share one.
  const attach = async (kind: string) =>
    (
      await ann.client
        .from('pactora_attachments')
        .insert({
          contract_id: p_contract_id,
          file_name: 'scan.pdf',
          file_key: `${p_contract_id}/${kind}.pdf`,
          kind,
        })
        .select()
        .single()
        .throwOnError()
    ).data.id
  const sign = (p_party_ids: string[], p_attachment_id: string) =>
    ann.client.rpc('pactora_sign_on_paper', {
      p_contract_id,
      p_party_ids,
      p_attachment_id,
      p_day: '2026-12-01',
    })
  // An attachment of the kind file is no proof of a signature; it has to be of the kind signed.
  // With the right scan, the lack of an approval is what stops it.
  expect((await sign(ids, await attach('file'))).error?.message).toMatch(/scan/)
  const scan = await attach('signed')
  expect((await sign(ids, scan)).error?.message).toMatch(/approved/)
  // The approval has to name the present revision. The check below confirms that it is 3 for this
  // contract with its two parties.
  await backend.service
    .from('pactora_approvals')
    .insert({ contract_id: p_contract_id, approver_id: ben.id, status: 'approved', revision: 3 })
    .throwOnError()
  const state = async () =>
    (await ann.client.from('pactora_contracts').select().eq('id', p_contract_id).single()).data
  expect((await state())?.revision).toBe(3)
  // One signature of two leaves the contract a draft. The second one makes it active, and the day
  // that was given becomes its execution date.
  expect((await sign(ids.slice(0, 1), scan)).error).toBeNull()
  expect(await state()).toMatchObject({ status: 'draft' })
  expect((await sign(ids.slice(1), scan)).error).toBeNull()
  expect(await state()).toMatchObject({ status: 'active', execution_date: '2026-12-01' })
})

// Goes through the refusals one after another and ends with the same call succeeding, so that each
// message is tied to the one condition not yet met.
it('brings a contract into force by hand only once somebody says who signed it where', async () => {
  const contracts = () => ann.client.from('pactora_contracts')
  const add = async () =>
    (
      await contracts()
        .insert({ workspace_id: workspaceId, title: 'Lease of 2019', value: 5 })
        .select()
        .single()
        .throwOnError()
    ).data
  const [first, second] = [await add(), await add()]
  const ids = [first.id, second.id]
  // Uses the revision from the insert, which is still right because nothing has changed the
  // contracts since.
  const approve = ({ id, revision }: typeof first) =>
    backend.service
      .from('pactora_approvals')
      .insert({ contract_id: id, approver_id: ben.id, status: 'approved', revision })
      .throwOnError()
  // Speaks for both contracts in a single call.
  const say = (how: string, day = '2026-12-01', who = ann) =>
    who.client.rpc('pactora_signed_elsewhere', { p_contract_ids: ids, p_day: day, p_how: how })
  const how = 'Both directors, on paper in Hamburg'
  expect((await say(how)).error?.message).toMatch(/approved/)
  await approve(first)
  await approve(second)
  // Approval alone isn't enough to set the status by hand. Expired is refused too, since it would
  // equally imply that the contract had once been in force.
  for (const status of ['active', 'expired']) {
    const byHand = await contracts().update({ status }).in('id', ids)
    expect(byHand.error?.message).toMatch(/who signed it where/)
  }
  // The date is refused by a missing privilege, 42501, and not by a rule with a message of its
  // own.
  expect(
    (await contracts().update({ execution_date: '2026-12-01' }).in('id', ids)).error?.code,
  ).toBe('42501')
  // Blanks don't count as a statement of who signed, and a day in the future can't have seen a
  // signature.
  expect((await say(' ')).error?.message).toMatch(/add the scan/)
  expect((await say(how, '2999-01-01')).error?.message).toMatch(/still to come/)
  // An upsert, so the second call overwrites the settings of the first instead of clashing with
  // them.
  const demandTwo = (isOn: boolean) =>
    ann.client
      .from('pactora_settings')
      .upsert([
        { workspace_id: workspaceId, key: 'perm.dualSignature', value: isOn },
        { workspace_id: workspaceId, key: 'perm.dualSignatureFrom', value: '0' },
      ])
      .throwOnError()
  await demandTwo(true)
  // These contracts were added without parties, so with two signatures demanded there is nobody to
  // account for them.
  expect((await say(how)).error?.message).toMatch(/Enter both as its parties/)
  await demandTwo(false)
  expect((await say(how)).error).toBeNull()
  const { data } = await contracts().select('status, execution_date').in('id', ids)
  expect(data).toEqual(ids.map(() => ({ status: 'active', execution_date: '2026-12-01' })))
  const log = ann.client.from('history').select('actor_id, details').eq('event', 'signed_elsewhere')
  // The statement is kept word for word in the log of both contracts, together with the person who
  // made it.
  expect((await log.in('record_id', ids)).data).toEqual(
    ids.map(() => ({ actor_id: ann.id, details: { message: how } })),
  )
})

it('lets the files of a contract go with it, or with their line', async () => {
  const { data: contract } = await ann.client
    .from('pactora_contracts')
    .insert({ workspace_id: workspaceId, title: 'Short-lived' })
    .select()
    .single()
    .throwOnError()
  const files = ['a.pdf', 'b.pdf'].map((file_name) => ({
    contract_id: contract.id,
    file_name,
    file_key: `${contract.id}/${file_name}`,
  }))
  await ann.client.from('pactora_attachments').insert(files).throwOnError()
  // One file loses its line while the contract still exists. The other goes when the contract is
  // deleted, without its line being removed by hand.
  await ann.client
    .from('pactora_attachments')
    .delete()
    .eq('file_key', files[0]!.file_key)
    .throwOnError()
  await ann.client.from('pactora_contracts').delete().eq('id', contract.id).throwOnError()
  // Removing the stored files is left as work to be done, one job for each file, in the order in
  // which the lines went. All jobs of this kind are read, so a test before this one that removed
  // an attachment would add to the list.
  const { data } = await backend.service
    .from('due_work')
    .select('payload')
    .eq('kind', 'pactora-remove-files')
    .order('created_at')
  // The stored path puts the workspace and the app before the key: workspace, pactora, contract,
  // file name.
  expect(data).toEqual(
    files.map(({ file_key }) => ({ payload: { paths: [`${workspaceId}/pactora/${file_key}`] } })),
  )
})

it('brings in each contract once, in the order of the file', async () => {
  const old = (title: string, more = {}) => ({ title, counterparty: 'Umbra', ...more })
  // One row has a number and two have none, so both ways of recognising a contract are covered
  // when the list comes again.
  const rows = [old('Deed 1'), old('Deed 2', { contract_number: 'U-2' }), old('Deed 3')]
  expect(await bringIn(...rows)).toEqual({ added: 3, differing: [] })
  // Of five rows the first three are known. Deed 4 is new, and so is the second Deed 3, because
  // its value of 7 sets it apart: two are added.
  expect(await bringIn(...rows, old('Deed 4'), old('Deed 3', { value: 7 }))).toEqual({
    added: 2,
    differing: [],
  })
  // A corrected list names what it doesn't change here.
  const numbered = old('Plan', { contract_number: 'U-9', effective_date: '2026-02-01', value: 5 })
  await bringIn(numbered)
  // The number U-9 identifies the contract even under another title, so nothing is added. The
  // title reported is the one in the list: Plan for the first correction, Master plan for the
  // second.
  for (const correction of [{ value: 6 }, { title: 'Master plan' }]) {
    const corrected = { ...numbered, ...correction }
    expect(await bringIn(corrected)).toEqual({ added: 0, differing: [corrected.title] })
  }
  // Both contracts come in as active with an end long past. The one that renews itself stays
  // active; the other is expired at once.
  const over = { status: 'active', expiration_date: '2020-12-31' }
  await bringIn(old('Over', over), old('Goes on', { ...over, auto_renew: true }))
  const { data: former } = await ann.client
    .from('pactora_contracts')
    .select('title, status')
    .eq('expiration_date', over.expiration_date)
    .order('title')
  expect(former).toEqual([
    { title: 'Goes on', status: 'active' },
    { title: 'Over', status: 'expired' },
  ])
  const { data: planned } = await backend.service
    .from('due_work')
    .select('due_at')
    .match({ kind: 'pactora-morning', 'payload->>workspace_id': workspaceId })
    .order('due_at')
  // Two minutes of leeway separate the job that is due now from the one for the morning. Several
  // imports have run by now, and still there is just one of each.
  const soon = Date.now() + 120_000
  // At once for what came in, and the next morning as always.
  expect(planned?.map(({ due_at }) => Date.parse(due_at) < soon)).toEqual([true, false])
  // The underscore stands for exactly one character, which leaves out Deed with Gil from an
  // earlier test.
  const { data } = await ann.client
    .from('pactora_contracts')
    .select('title')
    .like('title', 'Deed _')
    .order('created_at', { ascending: false })
    .order('id')
    .throwOnError()
  // Newest first is the reverse of the file: the second import gives Deed 3 and Deed 4, the first
  // Deed 3, 2 and 1. This holds because later rows get a later creation time; with equal times the
  // ids would decide and mix them up.
  expect(data.map(({ title }) => title)).toEqual(['Deed 3', 'Deed 4', 'Deed 3', 'Deed 2', 'Deed 1'])
})

it('says in the log what an obligation was before it was corrected', async () => {
  const { data: contract } = await ann.client
    .from('pactora_contracts')
    .insert({ workspace_id: workspaceId, title: 'Audit terms' })
    .select('id')
    .single()
    .throwOnError()
  const due = { workspace_id: workspaceId, contract_id: contract.id, due_date: '2027-02-28' }
  const { data: report } = await ann.client
    .from('pactora_obligations')
    .insert({ ...due, title: 'Report' })
    .select('id')
    .single()
    .throwOnError()
  // Throws on an error, so the log is read only after both changes went through.
  const change = (values: object) =>
    ann.client.from('pactora_obligations').update(values).eq('id', report.id).throwOnError()
  await change({ due_date: '2027-03-31' })
  // A new description adds no line of this type, so the log has one entry for two changes.
  await change({ description: 'To the bank as well' })
  const { data } = await ann.client
    .rpc('pactora_log', { ...home(), p_type: 'obligation_changed' })
    .throwOnError()
  // The line gives title and date before and after the arrow, so the old date can still be read
  // once the obligation itself has the new one.
  expect(data.map(({ details }) => details)).toEqual([
    { message: 'Report, 28 February 2027 → Report, 31 March 2027' },
  ])
})
