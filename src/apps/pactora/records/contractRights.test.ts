/*
 * Checks against a test backend who may read, change and sum up contracts, and what the database
 * works out by itself: revisions, notice dates and numbers. Five users with different standing are
 * set up once, and the tests act through the client of one of them, so that the answers show that
 * person's rights. The service client writes what isn't itself under test. Contracts stay in the
 * shared workspace from test to test, so a test that needs exact sums makes a workspace of its
 * own.
 */
import { afterAll, beforeAll, expect, it } from 'vitest'
import {
  openTestBackend,
  type TestBackend,
  type TestUser,
} from '../../../../tests/ground/backend.ts'

let backend: TestBackend
let people: Record<'owner' | 'editor' | 'colleague' | 'viewer' | 'stranger', TestUser>
let workspaceId: string

beforeAll(async () => {
  backend = await openTestBackend()
  // The names stand in the order of the variables: ann is the owner and eve the stranger, who is
  // left out of the workspace below.
  const [owner, editor, colleague, viewer, stranger] = await Promise.all(
    ['ann', 'ben', 'cleo', 'dan', 'eve'].map((name) => backend.user(name)),
  )
  people = { owner, editor, colleague, viewer, stranger } as typeof people
  workspaceId = await backend.workspace(people.owner, [
    [people.editor, 'editor'],
    [people.colleague, 'editor'],
    [people.viewer, 'viewer'],
  ])
})
afterAll(() => backend.close())

/**
 * Adds as the editor, whatever the test. That is why the editor can read a contract about pay
 * while the colleague, who has the same role, can't.
 */
async function addContract(more: object = {}) {
  const row = { workspace_id: workspaceId, title: 'Lease', ...more }
  const { data, error } = await people.editor.client
    .from('pactora_contracts')
    .insert(row)
    .select()
    .single()
  if (error) throw error
  return data
}
const ask = (contract_id: string, { id: approver_id }: TestUser) =>
  backend.service.from('pactora_approvals').insert({ contract_id, approver_id })
/**
 * Asks one person after another, so the names come in the order of people and can be compared as a
 * list. A contract that is hidden gives an empty list of rows, not an error.
 */
const readers = async (contractId: string) => {
  const found: string[] = []
  for (const [name, { client }] of Object.entries(people)) {
    const { data } = await client.from('pactora_contracts').select('id').eq('id', contractId)
    if (data?.length) found.push(name)
  }
  return found
}

it('opens a contract to editors and its approvers, and one about pay to fewer', async () => {
  const lease = await addContract()
  expect(await readers(lease.id)).toEqual(['owner', 'editor', 'colleague'])
  await ask(lease.id, people.viewer)
  expect(await readers(lease.id)).toEqual(['owner', 'editor', 'colleague', 'viewer'])
  // Row security doesn't report an update of a row that the user may not change; it matches no
  // rows. The empty list is therefore the sign of refusal.
  const change = people.viewer.client.from('pactora_contracts').update({ title: 'Mine' })
  expect((await change.eq('id', lease.id).select()).data).toEqual([])

  // Title and sums are unusual enough to be searched for in the log further down.
  const job = await addContract({ contract_type: 'employment', title: 'Fay', value: 91_234 })
  expect(await readers(job.id)).toEqual(['owner', 'editor'])
  const colleague = people.colleague.client
  // This puts a second event in the log, which the colleague may not see before being asked to
  // approve.
  await people.editor.client.from('pactora_contracts').update({ value: 95_678 }).eq('id', job.id)
  expect((await colleague.from('history').select().eq('record_id', job.id)).data).toEqual([])
  await ask(job.id, people.colleague)
  expect(await readers(job.id)).toEqual(['owner', 'editor', 'colleague'])

  // What remains of its log names no sum.
  await people.editor.client.from('pactora_contracts').delete().eq('id', job.id)
  const { data } = await people.owner.client.from('history').select().eq('record_id', job.id)
  expect(data?.map(({ event }) => event)).toEqual(['created', 'changed', 'deleted'])
  expect(JSON.stringify(data)).not.toMatch(/91234|95678|Fay/)
})

// The revision starts at 1. Tags and priority leave it alone, while the value, a new party and the
// expiration date raise it by one apiece, up to 4.
it('counts what people approve anew whenever a term or a party changes, and moves the notice date', async () => {
  const contract = await addContract({ expiration_date: '2028-12-31', notice_period_days: 90 })
  // Ninety days back from 31 December: 31 lead to 30 November, 30 more to 31 October, and the last
  // 29 to 2 October.
  expect(contract).toMatchObject({ renewal_notice_date: '2028-10-02', revision: 1 })
  const { client } = people.editor
  // Makes the change, insists that it went through, and reads the count afresh, since the change
  // itself doesn't return it.
  const revision = async (change: () => PromiseLike<{ error: unknown }>) => {
    expect((await change()).error).toBeNull()
    const { data } = await client.from('pactora_contracts').select().eq('id', contract.id).single()
    return data?.revision
  }
  const change = (values: object) => () =>
    client.from('pactora_contracts').update(values).eq('id', contract.id)
  expect(await revision(change({ tags: ['a'], priority: 'high' }))).toBe(1)
  expect(await revision(change({ value: 5 }))).toBe(2)
  const party = { contract_id: contract.id, name: 'Gil' }
  expect(await revision(() => client.from('pactora_parties').insert(party))).toBe(3)
  expect(await revision(change({ expiration_date: '2029-12-31' }))).toBe(4)
  const moved = await client.from('pactora_contracts').select().eq('id', contract.id).single()
  expect(moved.data?.renewal_notice_date).toBe('2029-10-02')
  // Nobody says by hand that somebody signed.
  const signed = client.from('pactora_parties').update({ signing_status: 'signed' } as never)
  // 42501 is what Postgres answers where a privilege is lacking, so this is a refusal and not
  // merely an update that met no row.
  expect((await signed.eq('contract_id', contract.id)).error?.code).toBe('42501')
})

it('numbers contracts and keeps numbers that were given by hand', async () => {
  const first = await addContract()
  // Earlier tests have used up numbers, so the expected ones are derived from the first: after
  // PAC-007, the 7 gives PAC-008 by hand, and the next contract must skip to PAC-009.
  const count = Number(first.contract_number?.slice(4))
  const next = `PAC-${String(count + 1).padStart(3, '0')}`
  await addContract({ contract_number: next })
  const third = await addContract()
  expect(third.contract_number).toBe(`PAC-${String(count + 2).padStart(3, '0')}`)
})

it('adds up what contracts are worth in one currency, of those that the reader sees', async () => {
  // A workspace of its own keeps the contracts of the other tests out of the sums.
  const home = await backend.workspace(people.owner, [[people.colleague, 'editor']])
  const rate = { workspace_id: home, from_currency: 'EUR', to_currency: 'USD', rate: 1.25 }
  await backend.service.from('dealwright_exchange_rates').insert(rate).throwOnError()
  // In a bulk insert, a column that is named in some rows becomes null in the others instead of
  // taking its default. Type and status are therefore spelled out for all four.
  const rows = [
    { value: 100, currency: 'USD' },
    { value: 1000, currency: 'EUR', status: 'active' },
    { value: 7, currency: 'XXX' },
    { value: 90_000, currency: 'USD', contract_type: 'employment' },
  ].map((row) => ({
    workspace_id: home,
    title: 'One',
    contract_type: 'custom',
    status: 'draft',
    ...row,
  }))
  await people.owner.client.from('pactora_contracts').insert(rows).throwOnError()
  const figures = async ({ client }: TestUser) =>
    (await client.rpc('pactora_figures', { p_workspace_id: home }).throwOnError()).data
  // The owner's sum is 100 + 1000 × 1.25 + 90,000 = 91,350. The 7 in XXX has no rate: it is
  // counted as a contract but left out of the value.
  expect(await figures(people.owner)).toMatchObject({ count: 4, value: 91_350, missing: ['XXX'] })
  // Without the employment contract 100 + 1250 remain, of which the 1250 are active. The stranger
  // below gets zeros, not an error.
  expect(await figures(people.colleague)).toMatchObject({ value: 1350, active_value: 1250 })
  expect(await figures(people.stranger)).toMatchObject({ count: 0, value: 0 })
})

it('mails no more of a contract than its reader may see', async () => {
  const { editor, colleague } = people
  // The colleague is given a duty in both contracts but may read just the second. The title
  // repeats the type, so a letter shows which contract it is about.
  for (const contract_type of ['employment', 'service']) {
    const contract = await addContract({ contract_type, title: contract_type })
    const duty = { workspace_id: workspaceId, contract_id: contract.id, owner_id: colleague.id }
    const row = { ...duty, title: 'Pay 20,000', due_date: '2030-01-01' }
    await editor.client.from('pactora_obligations').insert(row).throwOnError()
  }
  const given = backend.service.from('notices').select('id, message').order('message')
  const { data } = await given.eq('event', 'obligation_given').throwOnError()
  const mailed = data.map(({ id }) => backend.service.rpc('notice_to_mail', { p_id: id }))
  const letters = (await Promise.all(mailed)).flatMap((answer) => answer.data ?? [])
  // Both notices exist, so the single letter shows that the contract about pay is held back at
  // mailing, not earlier. The letter names the contract and not the duty with its sum.
  expect(data).toHaveLength(2)
  expect(letters).toMatchObject([{ user_id: colleague.id, message: 'service' }])
})
