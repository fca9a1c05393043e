/*
 * Closes funding rounds through the deployed function, at once or after approval, and reads back
 * what became of rounds, SAFEs, classes and requests. People and workspace are made once, while a
 * new company with an open round and two outstanding SAFEs is made before each test, so no test
 * depends on another. `closing` builds the request from those rows, `change` sends it as a given
 * person, and the readers filter by the current company because ann owns the earlier ones too.
 */
import { afterAll, beforeAll, beforeEach, expect, it } from 'vitest'
import { openTestBackend, type TestBackend, type TestUser } from '../../../tests/ground/backend.ts'

let backend: TestBackend
/** The owner, an editor, a viewer, and the owner of another workspace. */
let people: Record<'ann' | 'ed' | 'vic' | 'sam', TestUser>
let workspaceId: string
let companyId: string
let roundId: string
let safes: { id: string; investor_name: string; updated_at: string }[]

beforeAll(async () => {
  backend = await openTestBackend()
  const [ann, ed, vic, sam] = await Promise.all(['ann', 'ed', 'vic', 'sam'].map(backend.user))
  people = { ann: ann!, ed: ed!, vic: vic!, sam: sam! }
  workspaceId = await backend.workspace(people.ann, [
    [people.ed, 'editor'],
    [people.vic, 'viewer'],
  ])
  // Sam has full rights in a workspace of his own, so a refusal shows that rights in one workspace
  // do not reach into another.
  await backend.workspace(people.sam)
})
afterAll(() => backend.close())

beforeEach(async () => {
  companyId = await backend.company(people.ann, workspaceId)
  const db = people.ann.client
  const own = { company_id: companyId }
  await db.from('sharewick_shareholders').insert({ ...own, name: 'Maya Chen', shares: 8_500_000 })
  const round = await db
    .from('sharewick_funding_rounds')
    .insert({ ...own, name: 'Series A', status: 'open', pre_money_valuation: 20_000_000 })
    .select()
    .single()
  roundId = round.data!.id
  const added = await db
    .from('sharewick_safes')
    .insert([
      { ...own, investor_name: 'Harbor Ventures', investment_amount: 1_000_000 },
      { ...own, investor_name: 'Lena Ortiz', investment_amount: 500_000 },
    ])
    .select()
    .order('investor_name')
  // Sorted by investor, Harbor Ventures comes first and Lena Ortiz second. `closing` gives out its
  // share numbers by this position.
  safes = added.data!
})

/**
 * Keeps the whole error body, since one test also reads the `detail` that explains the refusal.
 */
async function change(person: TestUser, what: object) {
  const { data, error } = await person.client.functions.invoke('sharewick-change-cap-table', {
    body: { companyId, change: what },
  })
  return error ? ((await error.context.json()) as { error: string }) : data
}

/** Two conversions into 1,000,000 and 500,000 shares, and 2,500,000 new ones for 5,000,000. */
const bought = (shares: number) => ({
  ...{ shares, price_per_share: 2, invested_amount: 2 * shares },
  ...{ type: 'vc', share_class_id: null },
})
/**
 * The numbers have to agree with each other: 2,000,000 + 500,000 new shares at 2 raise 5,000,000,
 * and on top of 20,000,000 before the money that makes 25,000,000 after it. `seen` is the version
 * of the SAFE as `beforeEach` read it, so any later update of the row makes it out of date.
 */
const closing = (needsApproval: boolean) => ({
  type: 'round_close',
  request: {
    round_id: roundId,
    needs_approval: needsApproval,
    safe_decisions: safes.map((safe, i) => ({
      safe_id: safe.id,
      seen: safe.updated_at,
      shares: [1_000_000, 500_000][i],
      price_per_share: 1,
      shareholder_name: safe.investor_name,
      shareholder_email: null,
    })),
    new_investor: { name: 'Northwind Capital', ...bought(2_000_000) },
    other_investors: [{ name: 'Quill', amount: 1_000_000, ...bought(500_000) }],
    round_terms: {
      raised_amount: 5_000_000,
      price_per_share: 2,
      shares_issued: 2_500_000,
      post_money_valuation: 25_000_000,
    },
    share_class_id: null,
    new_class_name: 'Series A Preferred',
  },
})

const read = async (table: 'funding_rounds' | 'safes' | 'snapshots' | 'notifications') =>
  (await people.ann.client.from(`sharewick_${table}`).select().eq('company_id', companyId)).data
/** The largest first: classes of one round are as old as each other. */
const readClasses = async () =>
  (
    await people.ann.client
      .from('sharewick_share_classes')
      .select()
      .eq('company_id', companyId)
      .order('authorized_shares', { ascending: false })
  ).data
/**
 * Sorted by holder, so the first request is the one for Harbor Ventures and the second the one for
 * Lena Ortiz.
 */
const requests = async () =>
  (
    await people.ann.client
      .from('sharewick_safe_conversion_requests')
      .select()
      .eq('company_id', companyId)
      .order('shareholder_name')
  ).data!

/**
 * 4,000,000 shares are the 1,500,000 from the conversions and the 2,500,000 that were bought. The
 * snapshot id is a string because a snapshot is taken unless the company has switched it off.
 */
const closed = {
  closed: true,
  shares_issued: 4_000_000,
  safes_converted: 2,
  snapshot_id: expect.any(String),
}

it('closes at once into a new class, in one go', async () => {
  expect(await change(people.ed, closing(false))).toMatchObject(closed)
  // The bought shares and the converted ones end in two classes: 2,500,000 under the name from the
  // request, and 1,500,000 in a further class with "-1" in its name.
  expect(await readClasses()).toMatchObject([
    { name: 'Series A Preferred', authorized_shares: 2_500_000, issued_shares: 2_500_000 },
    { name: 'Series A-1 Preferred', authorized_shares: 1_500_000, issued_shares: 1_500_000 },
  ])
  expect(await read('safes')).toMatchObject([
    { status: 'converted', converted_at: expect.any(String) },
    { status: 'converted' },
  ])
  // Even without a wait, requests are kept on record, with the person who closed the round as both
  // the one who asked and the one who decided.
  expect(await requests()).toMatchObject([
    { status: 'approved', requested_by: people.ed.id, decided_by: people.ed.id },
    { status: 'approved' },
  ])
})

it('keeps the round and its SAFEs as they are while their shares stand in the ledger', async () => {
  await change(people.ed, closing(false))
  const db = people.ann.client
  const [round, safe] = [db.from('sharewick_funding_rounds'), db.from('sharewick_safes')]
  // A function, because the queries are needed twice and a query is sent when it is awaited. Their
  // order matters in the second pass: the rows are updated first and deleted afterwards.
  const changes = () => [
    safe.update({ status: 'outstanding' }).eq('id', safes[0]!.id).select('id'),
    round.update({ status: 'open' }).eq('id', roundId).select('id'),
    safe.delete().eq('id', safes[0]!.id).select('id'),
    round.delete().eq('id', roundId).select('id'),
  ]
  // 23503 is the code Postgres uses for a foreign key violation: shares in the ledger still refer
  // to these rows.
  for (const refused of changes()) expect((await refused).error?.code).toBe('23503')
  // Just the status and the row itself are held fast; the amount of a converted SAFE can still be
  // corrected.
  const amount = { investment_amount: 900_000 }
  expect((await safe.update(amount).eq('id', safes[0]!.id)).error).toBeNull()

  // Reopening takes the issued shares back, after which the same four changes have to go through,
  // one row each.
  expect(await change(people.ed, { type: 'round_reopening', roundId })).toMatchObject({})
  for (const allowed of changes()) expect((await allowed).data).toHaveLength(1)
})

it('waits until an admin has approved every conversion, and closes as it was entered', async () => {
  expect(await change(people.vic, closing(true))).toMatchObject({ error: 'forbidden' })
  expect(await change(people.sam, closing(true))).toMatchObject({ error: 'forbidden' })
  // An editor may enter the closing, but nothing is issued yet, and the round waits as 'closing'
  // with nothing raised.
  expect(await change(people.ed, closing(true))).toMatchObject({ closed: false, shares_issued: 0 })
  expect(await read('funding_rounds')).toMatchObject([{ status: 'closing', raised_amount: 0 }])

  expect(await read('notifications')).toMatchObject([
    { title: 'Series A waits for approval', message: expect.stringContaining('2 conversions') },
  ])

  const [first, second] = await requests()
  const decide = (person: TestUser, request: { id: string }, approve = true) =>
    change(person, {
      type: 'conversion_decision',
      closingId: first!.closing_id,
      requestIds: [request.id],
      approve,
      reason: 'Terms checked',
    })
  // The editor who entered the closing cannot approve it either; deciding takes an admin of this
  // workspace.
  for (const person of [people.ed, people.vic, people.sam]) {
    expect(await decide(person, first!)).toMatchObject({ error: 'forbidden' })
  }
  // One approval of two does not close the round. Deciding the same request again is refused, and
  // the second approval closes it.
  expect(await decide(people.ann, first!)).toMatchObject({ closed: false })
  expect(await decide(people.ann, first!)).toMatchObject({ error: 'not_possible' })
  expect(await decide(people.ann, second!)).toMatchObject(closed)
  expect(await read('funding_rounds')).toMatchObject([
    { status: 'closed', raised_amount: 5_000_000, post_money_valuation: 25_000_000 },
  ])
  // Quill was named in the request before the wait, so these 500,000 shares show that the stored
  // request is what gets carried out.
  const quill = people.ann.client.from('sharewick_shareholders').select('shares')
  expect((await quill.match({ company_id: companyId, name: 'Quill' })).data).toEqual([
    { shares: 500_000 },
  ])
  expect((await requests())[1]).toMatchObject({
    status: 'approved',
    requested_by: people.ed.id,
    decided_by: people.ann.id,
    decision_reason: 'Terms checked',
  })
})

it('closes with no SAFE whose terms were corrected while it waited', async () => {
  await change(people.ed, closing(true))
  const waiting = await requests()
  // This update comes after the closing was entered, so the waiting shares were worked out from an
  // older valuation cap.
  await people.ed.client
    .from('sharewick_safes')
    .update({ valuation_cap: 8_000_000 })
    .eq('id', safes[1]!.id)
  const approval = {
    type: 'conversion_decision',
    closingId: waiting[0]!.closing_id,
    requestIds: waiting.map(({ id }) => id),
    approve: true,
  }
  expect(await change(people.ann, approval)).toMatchObject({
    error: 'not_possible',
    detail: expect.stringContaining('changed the valuation cap of Lena Ortiz.'),
  })
  // Both SAFEs stay outstanding, including the one whose terms nobody touched: the closing happens
  // whole or not at all.
  expect(await read('safes')).toMatchObject([{ status: 'outstanding' }, { status: 'outstanding' }])
})

it('closes although the last two conversions are approved at the same moment', async () => {
  await change(people.ed, closing(true))
  const waiting = await requests()
  const approve = ({ id, closing_id: closingId }: (typeof waiting)[number]) =>
    change(people.ann, { type: 'conversion_decision', closingId, requestIds: [id], approve: true })
  // `Promise.all` keeps the order of its input, so an answer and its request share an index, which
  // the search below uses.
  const answers = await Promise.all(waiting.map(approve))
  // Of two that met, the later one is asked for again; they may also have missed each other.
  const late = waiting.find((_, i) => answers[i].error === 'changed_meanwhile')
  if (late) answers.push(await approve(late))
  expect(answers).toContainEqual(expect.objectContaining(closed))
})

it('opens the round again when a conversion is declined, and keeps what was entered', async () => {
  await change(people.ed, closing(true))
  const [first] = await requests()
  await change(people.ann, {
    type: 'conversion_decision',
    closingId: first!.closing_id,
    requestIds: [first!.id],
    approve: false,
  })
  // Declining one conversion ends the whole closing, so the other request is withdrawn although
  // nobody decided on it.
  expect((await requests()).map(({ status }) => status)).toEqual(['declined', 'withdrawn'])
  expect(await read('funding_rounds')).toMatchObject([{ status: 'open' }])
  const { data } = await people.ed.client
    .from('sharewick_round_closings')
    .select()
    .eq('round_id', roundId)
    .single()
  // The request is still stored with its terms, so what was entered is not lost with the refusal.
  expect(data?.request).toMatchObject({ round_terms: { raised_amount: 5_000_000 } })
})

it('takes no snapshot when the company wants none', async () => {
  // Switches off the setting for this company alone; the round itself still has to close with no
  // snapshot id in the reply.
  await people.ann.client.rpc('sharewick_merge_settings', {
    p_company_id: companyId,
    p_patch: { snapshots: { autoOnRoundClose: false } },
  })
  expect(await change(people.ann, closing(false))).toMatchObject({ snapshot_id: null })
  expect(await read('snapshots')).toEqual([])
})
