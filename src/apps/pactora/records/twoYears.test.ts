/*
 * Drives one contract through a test backend, from its first draft to its second automatic
 * renewal, in a single test where each step builds on the one before. The date is faked and moves
 * on only through passDays, which runs the due work once for each day, so the expected notices
 * carry the day of the run that wrote them. Requests go out through the users' own clients, while
 * what a signer would do is written straight into the database. Backend, users, workspace and the
 * count of days are shared by the helpers and the test.
 */
import { afterAll, beforeAll, expect, it, vi } from 'vitest'
import type { RichNode } from '#lib/richText/document.ts'
import { replaceWords } from '#lib/richText/replaceWords.ts'
import {
  openTestBackend,
  type TestBackend,
  type TestUser,
} from '../../../../tests/ground/backend.ts'

/** Plays a contract's two years with the clock moved on: Ben draws it up and owns it, Cleo and Ann approve. */

const start = Date.parse('2027-01-01T07:00:00Z')
const day = 86_400_000

let backend: TestBackend
let ann: TestUser
let ben: TestUser
let cleo: TestUser
let workspace_id: string

beforeAll(async () => {
  // Only the date: what waits for a moment goes on.
  vi.useFakeTimers({ toFake: ['Date'], now: start })
  backend = await openTestBackend()
  ;[ann, ben, cleo] = (await Promise.all(['ann', 'ben', 'cleo'].map(backend.user))) as [
    TestUser,
    TestUser,
    TestUser,
  ]
  workspace_id = await backend.workspace(ann, [
    [ben, 'editor'],
    [cleo, 'viewer'],
  ])
})
afterAll(async () => {
  vi.useRealTimers()
  await backend.close()
})

/**
 * Fails the test on an error, so that callers can use the data straight away. It doesn't check
 * that there is data: an empty list passes, and the exclamation mark hides a null from the types
 * only.
 */
const ok = async <T>(answer: PromiseLike<{ data: T; error: unknown }>): Promise<NonNullable<T>> => {
  const { data, error } = await answer
  expect(error).toBeNull()
  return data!
}
const p = (text: string): RichNode => ({ type: 'paragraph', content: [{ type: 'text', text }] })

/**
 * Days since the start. It only grows, so each date below follows from the sum of the calls so
 * far: 2 + 3 + 5 + 25 makes day 35, which is 5 February 2027.
 */
let today = 0
async function passDays(days: number) {
  // The target is fixed before the first step, while today itself is the counter and stays moved
  // on afterwards. A jump to the last day would leave out the runs between, and with them the days
  // on which notices are expected.
  for (const last = today + days; today < last; ) {
    today += 1
    vi.setSystemTime(start + today * day)
    await backend.service.functions.invoke('run-due-work')
  }
}
/**
 * Puts day and title into one string, oldest first, so that a single comparison checks wording,
 * day and order.
 */
const noticesOf = async ({ client }: TestUser) =>
  (await ok(client.from('notices').select().order('created_at'))).map(
    ({ created_at, title }) => `${created_at.slice(0, 10)} ${title}`,
  )

it('draws up, approves, changes, approves anew, signs and renews a contract', async () => {
  // One step that needs both approvers. Ben, who owns the contract, isn't among them.
  const chain = { approval_type: 'all', approver_ids: [cleo.id, ann.id] }
  await ok(
    ann.client
      .from('pactora_approval_chains')
      .insert({ workspace_id, name: 'All', steps: [chain] })
      .select(),
  )
  // No day for notice is given, only a period: 31 days before 31 December 2027 is 30 November, the
  // day that the notices further down name.
  const { id } = await ok(
    ben.client
      .from('pactora_contracts')
      .insert({
        workspace_id,
        title: 'Hosting',
        value: 1200,
        effective_date: '2027-01-15',
        expiration_date: '2027-12-31',
        notice_period_days: 31,
        auto_renew: true,
        renewal_terms: '12-month renewal',
      })
      .select()
      .single(),
  )
  // Reads anew at each call, since status and revision change on the server between the steps.
  const contract = () => ok(ben.client.from('pactora_contracts').select().eq('id', id).single())
  const place = { p_table: 'pactora_contracts', p_record_id: id }
  const documentId = await ok(ben.client.rpc('open_record_text', place))
  const text = async () =>
    (await ok(ben.client.rpc('scrivana_text', { p_document_id: documentId })))[0]!
  const written = { type: 'doc', content: [p('Faults are mended within five days.')] }
  // This is the revision of the text. The contract has one of its own, which the approvals use.
  const { revision: p_revision } = await text()
  const saved = { p_document_id: documentId, p_revision, p_content: written, p_word_count: 6 }
  await ok(ben.client.rpc('save_scrivana_text', saved as never))

  // Answers the approver's own pending approval with the revision that the contract has at that
  // moment. Looking for a pending one matters because the same two people are asked again after
  // the text has changed.
  const decide = async ({ client, id: approver_id }: TestUser) => {
    const asked = client.from('pactora_approvals').select()
    const [own] = await ok(asked.match({ contract_id: id, approver_id, status: 'pending' }))
    const { revision } = await contract()
    const answer = { p_id: own!.id, p_status: 'approved', p_revision: revision }
    const { error } = await client.rpc('decide_approval', {
      p_table: 'pactora_approvals',
      ...answer,
    })
    expect(error).toBeNull()
  }
  const ask = () => ben.client.rpc('ask_contract_approval', { p_contract_id: id })
  await ask()
  await passDays(2)
  await decide(cleo)
  await decide(ann)
  expect((await contract()).status).toBe('approved')

  // The other side wants it faster. Once that stands in the text, nobody has approved it.
  await passDays(3)
  const round = await ok(ben.client.rpc('start_negotiation_round', { p_contract_id: id }))
  expect(round).toMatchObject({ round_number: 1, title: 'Round 1' })
  const redline = await ok(
    ben.client
      .from('pactora_redlines')
      .insert({
        round_id: round.id,
        contract_id: id,
        party_side: 'theirs',
        original_text: 'within five days',
        proposed_text: 'within two days',
      })
      .select()
      .single(),
  )
  // Hands back the error instead of checking it, because the first two tries are meant to be
  // refused.
  const accept = async (more: object) =>
    (await ben.client.rpc('resolve_redline', { p_id: redline.id, p_status: 'accepted', ...more }))
      .error
  // Accepting is tried without the changed text, then with a text revision that is one too old,
  // then with the current one. The redline must still be pending after the second try, so a
  // refusal leaves nothing half done.
  expect((await accept({}))?.message).toMatch(/written into the contract/)
  const { revision, content } = await text()
  const changed = replaceWords(content as never, 'within five days', 'within two days')
  const p_content = 'document' in changed && changed.document
  expect((await accept({ p_content, p_text_revision: revision - 1 }))?.message).toMatch(/just now/)
  expect((await ok(ben.client.from('pactora_redlines').select()))[0]?.status).toBe('pending')
  expect(await accept({ p_content, p_text_revision: revision })).toBeNull()
  expect(JSON.stringify((await text()).content)).toContain('within two days')
  // What was settled stays, also by way of its round.
  for (const table of ['pactora_redlines', 'pactora_negotiation_rounds'] as const) {
    // The deletes give no error, which would fail in ok; they come back with no deleted rows.
    expect(await ok(ben.client.from(table).delete().eq('contract_id', id).select())).toEqual([])
  }
  expect((await contract()).status).toBe('negotiation')

  const sent = await ok(
    ben.client.rpc('inkseal_add_envelope', {
      p_document: { workspace_id, title: 'Hosting' },
      p_signers: [{ name: 'Gil Hart', email: 'gil@x.io' }],
    }),
  )
  const agreement = (sent as { id: string }).id
  const link = { p_document_id: documentId, p_agreement_id: agreement }
  // The new wording has undone the first approvals, so linking is refused here. The same link goes
  // through further down, once both have approved anew.
  const early = await ben.client.rpc('link_scrivana_agreement', link)
  expect(early.error?.message).toMatch(/Nobody has approved this contract yet: it goes by “All”/)
  const party = { contract_id: id, name: 'Gil Hart', email: 'gil@x.io' }
  await ok(ben.client.from('pactora_parties').insert(party).select())
  await ask()
  await decide(cleo)
  await decide(ann)
  expect((await ben.client.rpc('link_scrivana_agreement', link)).error).toBeNull()
  // Runs as the owner of the database, in place of real signers. Each statement gets the
  // agreement's id as $1.
  const move = (sql: string) => backend.context.engine.asOwner((db) => db.query(sql, [agreement]))
  const other = ben.client.from('inkseal_documents').update({ file_url: 'another.pdf' })
  expect((await other.eq('id', agreement)).error?.message).toMatch(/signed as it was approved/)
  await move("update public.inkseal_documents set status = 'sent' where id = $1")
  expect((await contract()).status).toBe('pending_signature')
  await passDays(5)
  await move("update public.inkseal_signers set status = 'signed' where document_id = $1")
  await move("update public.inkseal_documents set status = 'completed' where id = $1")
  expect((await contract()).status).toBe('signed')

  // Each approver was asked twice, and told once that the first time no longer counts.
  expect(await noticesOf(cleo)).toEqual([
    '2027-01-01 Please approve “Hosting”',
    '2027-01-06 “Hosting” has changed: its approval no longer counts',
    '2027-01-06 Please approve “Hosting”',
  ])

  // Lets the loop below leave out what Ben heard about approval and signing.
  const before = await noticesOf(ben)
  await passDays(25)
  expect((await contract()).status).toBe('active')
  // After ninety days a notice is gone.
  const heard = new Set<string>()
  // Reading every 30 days misses nothing, as a notice lasts ninety. The set drops what is read
  // twice and keeps the order in which things were first seen. Day 35 + 23 × 30 = 725 is 26
  // December 2028.
  for (let month = 0; month < 23; month++) {
    await passDays(30)
    for (const notice of await noticesOf(ben)) if (!before.includes(notice)) heard.add(notice)
  }
  expect([...heard]).toEqual([
    '2027-10-31 “Hosting” renews itself unless you give notice by 30 November 2027',
    '2027-12-01 “Hosting” goes on until 31 December 2028',
    '2028-10-31 “Hosting” renews itself unless you give notice by 30 November 2028',
    '2028-12-01 “Hosting” goes on until 31 December 2029',
  ])
  // Renewed and not yet active, because the term until 31 December 2028 still has a few days to
  // run.
  expect(await contract()).toMatchObject({
    status: 'renewed',
    expiration_date: '2029-12-31',
    renewal_notice_date: '2029-11-30',
  })
})
