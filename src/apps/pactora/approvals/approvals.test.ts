/*
 * Runs the approval rules against a test backend, with each user acting through their own client
 * so that the database's permissions apply. The helpers draw up a contract, ask, decide and read
 * the result; the service client is used to look at rows and to do what no user does. All tests
 * share one backend and workspace and depend on their order: the first expects Ben to have a
 * single notice, chains stay once added, and Dan loses his membership towards the end.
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
let cleo: TestUser
let dan: TestUser
let eve: TestUser
let workspaceId: string

/** Ann owns the workspace; Ben and Cleo edit, Dan reads, Eve is a stranger. */
beforeAll(async () => {
  backend = await openTestBackend()
  ;[ann, ben, cleo, dan, eve] = (await Promise.all(
    ['ann', 'ben', 'cleo', 'dan', 'eve'].map(backend.user),
  )) as [TestUser, TestUser, TestUser, TestUser, TestUser]
  workspaceId = await backend.workspace(ann, [
    [ben, 'editor'],
    [cleo, 'editor'],
    [dan, 'viewer'],
  ])
})
afterAll(() => backend.close())

const p_table = 'pactora_approvals'

/**
 * Ben inserts the contract, which makes him its writer and bars him from approving it. The value
 * of 900 lies below the 1000 from which the large leases' chain applies later.
 */
async function drawUp(more: object = {}) {
  const row = { workspace_id: workspaceId, title: 'Supply of parts', value: 900, ...more }
  const { data, error } = await ben.client.from('pactora_contracts').insert(row).select().single()
  expect(error).toBeNull()
  return data!.id
}
/**
 * Gives back the error's message, or undefined when asking worked, so one call can be checked for
 * either.
 */
const ask = async (p_contract_id: string, people: TestUser[] = [], who = ben) => {
  const p_approver_ids = people.map(({ id }) => id)
  const { error } = await who.client.rpc('ask_contract_approval', { p_contract_id, p_approver_ids })
  return error?.message
}
/**
 * Read with the service client, so the result doesn't depend on what a user may see. The order is
 * by step; within a step it isn't fixed.
 */
const approvalsOf = async (contract_id: string) => {
  const { data } = await backend.service
    .from('pactora_approvals')
    .select()
    .eq('contract_id', contract_id)
    .order('sequence')
  return data!
}
const contractOf = async (id: string) =>
  (await backend.service.from('pactora_contracts').select().eq('id', id).single()).data!
/**
 * Maps each approver's name, taken from the front of their address, to a status. Somebody with
 * several rows appears once, with the status of the highest step, because later entries overwrite
 * earlier ones.
 */
const answers = async (contractId: string) => {
  const names = new Map([ann, ben, cleo, dan].map(({ id, email }) => [id, email.split('@')[0]]))
  const rows = await approvalsOf(contractId)
  return Object.fromEntries(
    rows.map(({ approver_id, status }) => [names.get(approver_id!), status]),
  )
}

/**
 * Answers as the given user, by default for the contract's current revision; pass seen to answer
 * for an older one.
 */
async function decide(contractId: string, who: TestUser, p_status = 'approved', seen?: number) {
  const rows = await approvalsOf(contractId)
  const theirs = rows.filter(({ approver_id }) => approver_id === who.id)
  // Prefers the user's pending row, then their last one, which lets a test decide twice or too
  // early. Somebody who was never asked gets the first row of all, so that the refusal is about a
  // request that exists. At least one row is needed.
  const own = theirs.find(({ status }) => status === 'pending') ?? theirs.at(-1) ?? rows[0]!
  const p_revision = seen ?? (await contractOf(contractId)).revision
  const answer = { p_table, p_id: own.id, p_status, p_revision, p_comments: 'As discussed' }
  return (await who.client.rpc('decide_approval', answer)).error?.message
}

it('lets those decide who were asked, once, and nobody else', async () => {
  const id = await drawUp()
  expect(await ask(id, [dan], dan)).toMatch(/may change/)
  expect(await ask(id, [ben])).toMatch(/ben.* can’t approve this/)
  expect(await ask(id, [eve])).toMatch(/can’t approve/)
  expect(await ask(id, [dan, cleo])).toBeUndefined()
  expect((await contractOf(id)).status).toBe('pending_approval')
  expect(await ask(id, [ann])).toMatch(/asked already/)

  // None of the three was asked: Ben wrote the contract, Ann owns the workspace and Eve is outside
  // it. Owning it gives no right to decide.
  for (const other of [ben, ann, eve]) expect(await decide(id, other)).toMatch(/Only those/)
  expect(await decide(id, dan)).toBeUndefined()
  expect(await decide(id, dan, 'rejected')).toBe('Approval has already been decided')
  // One of two has approved, and the contract still waits; it takes Cleo's answer as well.
  expect((await contractOf(id)).status).toBe('pending_approval')
  expect(await decide(id, cleo)).toBeUndefined()
  expect((await contractOf(id)).status).toBe('approved')

  // An exact match: Ben hears once, when the whole request is approved, and not after Dan's
  // answer. The message is the comment that decide sends along.
  const notices = await ben.client.from('notices').select('title, message, place')
  expect(notices.data).toEqual([
    {
      title: '“Supply of parts” is approved',
      message: 'As discussed',
      place: `contracts/${id}/approvals`,
    },
  ])
})

it('lets two who both write approve what the other changed since', async () => {
  const id = await drawUp()
  const change = (value: number) =>
    cleo.client.from('pactora_contracts').update({ value }).eq('id', id)
  await change(1000)
  // Both have written in the contract by now, Ben by drawing it up and Cleo by changing the value,
  // and nobody has approved it yet. So neither can approve for the other.
  expect(await ask(id, [ben], cleo)).toMatch(/ben.* can’t approve this/)
  await ask(id, [ann])
  await decide(id, ann)
  // Ann's approval covers what both wrote before. After it only Cleo has changed something, from
  // 1000 to 1100, which bars her but frees Ben.
  expect((await change(1100)).error).toBeNull()
  expect(await ask(id, [cleo])).toMatch(/cleo.* can’t approve this/)
  expect(await ask(id, [ben], cleo)).toBeUndefined()
  expect(await decide(id, ben)).toBeUndefined()
  expect((await contractOf(id)).status).toBe('approved')
})

it('keeps requests and decisions from their author', async () => {
  const id = await drawUp()
  await ask(id, [cleo])
  const [row] = await approvalsOf(id)
  // A function, so that each attempt below starts a query of its own.
  const rows = () => ben.client.from('pactora_approvals')
  const forged = { contract_id: id, approver_id: ben.id, status: 'approved' }
  const tries = [
    rows().delete().eq('id', row!.id),
    rows().update({ status: 'approved' }).eq('id', row!.id),
    rows().insert(forged),
    rows().upsert({ ...row!, approver_id: ben.id }),
  ]
  // Each way of writing to the table directly has to fail for lack of privilege, which PostgreSQL
  // reports as 42501. Approvals change through the database's functions alone.
  for (const { error } of await Promise.all(tries)) expect(error?.code).toBe('42501')
  const passed = await ben.client.rpc('delegate_approval', { p_table, p_id: row!.id, p_to: dan.id })
  expect(passed.error?.code).toBe('42501')
  // Taken back, it is as little approved as before.
  const back = await ben.client.rpc('withdraw_approval', { p_table, p_record_id: id })
  expect(back.error).toBeNull()
  // The row stays as a record, and the contract returns to draft.
  expect(await answers(id)).toEqual({ cleo: 'withdrawn' })
  expect((await contractOf(id)).status).toBe('draft')
  expect(await decide(id, cleo)).toMatch(/was taken back/)
})

it('approves only what was seen, and forgets it once text, value or parties change', async () => {
  const id = await drawUp()
  await ask(id, [cleo])
  // Noted before the value changes, so it stands for a page opened earlier.
  const seen = (await contractOf(id)).revision
  const change = (values: object) =>
    ben.client.from('pactora_contracts').update(values).eq('id', id)
  // A figure changed a second before.
  await change({ value: 90_000 })
  // The change itself ended the request, so the answer finds nothing left to decide.
  expect(await decide(id, cleo, 'approved', seen)).toMatch(/no longer needs your decision/)
  expect((await contractOf(id)).status).toBe('draft')

  await ask(id, [cleo])
  // This time a request is open again, yet the old revision is refused. The same answer with the
  // current one passes right after.
  expect(await decide(id, cleo, 'approved', seen)).toMatch(/has changed since you opened it/)
  expect(await decide(id, cleo)).toBeUndefined()
  // Tags aren't part of what was approved, so the approval survives. A new party and a new
  // contract file, tried next, each send the contract back to draft.
  await change({ tags: ['urgent'] })
  expect((await contractOf(id)).status).toBe('approved')
  await ben.client.from('pactora_parties').insert({ contract_id: id, name: 'Gil' })
  expect((await contractOf(id)).status).toBe('draft')
  await ask(id, [cleo])
  await decide(id, cleo)
  const file = { contract_id: id, file_name: 'a.pdf', file_key: `${id}/a.pdf`, kind: 'contract' }
  expect((await ben.client.from('pactora_attachments').insert(file)).error).toBeNull()
  expect((await contractOf(id)).status).toBe('draft')
  const told = await cleo.client.from('notices').select('title').eq('event', 'approval_lapsed')
  // One notice each for the changed value, the added party and the attached file; the tags caused
  // none.
  expect(told.data).toHaveLength(3)

  // Whoever wrote in it no longer approves it.
  await cleo.client.from('pactora_contracts').update({ value: 1 }).eq('id', id)
  expect(await ask(id, [cleo])).toMatch(/can’t approve/)
})

it('asks step by step by the strictest route, which nobody gets past', async () => {
  const step = (approval_type: string, ...people: TestUser[]) => ({
    approval_type,
    approver_ids: people.map(({ id }) => id),
  })
  // The casts only quiet the compiler about the two JSON columns; the values go in unchanged.
  const chain = (name: string, trigger_rules: object, steps: object[]) => ({
    workspace_id: workspaceId,
    name,
    trigger_rules: trigger_rules as never,
    steps: steps as never,
  })
  const { error } = await ann.client
    .from('pactora_approval_chains')
    .insert([
      chain('Leases', { contract_types: ['lease'] }, [step('all', dan)]),
      chain('Large leases', { contract_types: ['lease'], min_value: 1000 }, [
        step('any', dan, cleo),
        step('all', ben, ann),
      ]),
    ])
  expect(error).toBeNull()
  const byHand = ben.client.from('pactora_approval_chains').update({ is_active: false })
  // An editor's update raises no error but reaches no row, so the test has to look at the rows
  // that come back.
  expect((await byHand.eq('workspace_id', workspaceId).select()).data).toEqual([])

  // Fits both chains, as a lease and as one worth more than 1000. The stricter one with two steps
  // has to win.
  const id = await drawUp({ contract_type: 'lease', value: 5000, currency: 'USD' })
  // Whoever is chosen by hand comes after the route, and isn't asked twice.
  expect(await ask(id, [dan])).toBeUndefined()
  // Dan and Cleo are asked at once in step 1. Ann waits in step 2, and Dan waits once more behind
  // the route because he was also chosen by hand.
  expect((await approvalsOf(id)).map(({ status }) => status)).toEqual([
    'pending',
    'pending',
    'waiting',
    'waiting',
  ])
  // Ben wrote it, so of the second step Ann alone remains.
  expect(await answers(id)).toMatchObject({ cleo: 'pending', ann: 'waiting' })
  expect(await decide(id, ann)).toMatch(/Others decide first/)
  expect(await decide(id, dan, 'approved')).toBeUndefined()
  // Dan's approval is enough for step 1, so Cleo's row lapses and Ann's turn comes. Dan shows as
  // lapsed because his second row, the one chosen by hand, overwrites the first in this map;
  // having approved already, he isn't asked again.
  expect(await answers(id)).toEqual({ dan: 'lapsed', cleo: 'lapsed', ann: 'pending' })
  expect(await decide(id, ann)).toBeUndefined()
  expect((await contractOf(id)).status).toBe('approved')

  // Approved as something else by a friend, it is no lease that may be signed.
  const sly = await drawUp({ value: 5000 })
  await ask(sly, [dan])
  await decide(sly, dan)
  await ben.client.from('pactora_contracts').update({ contract_type: 'lease' }).eq('id', sly)
  const signed = ben.client.from('pactora_contracts').update({ status: 'active' }).eq('id', sly)
  // The approval was given before the contract became a lease. With a value of 5000 it now falls
  // under the chain, which it hasn't gone through.
  expect((await signed).error?.message).toMatch(/goes by “Large leases”/)
  // Nor does it come into force by a detour.
  const stand = async (status: string) =>
    (await ben.client.from('pactora_contracts').update({ status }).eq('id', sly)).error?.message
  expect(await stand('expired')).toMatch(/goes by “Large leases”/)
  expect(await stand('terminated')).toMatch(/in force/)
  // Cancelling is allowed as it brings nothing into force, but it opens no way round the chain
  // either: going from there to active is refused like before.
  expect(await stand('cancelled')).toBeUndefined()
  expect(await stand('active')).toMatch(/goes by “Large leases”/)
})

it('keeps what was signed from becoming a draft again, or disappearing', async () => {
  const id = await drawUp()
  await ask(id, [cleo])
  await decide(id, cleo)
  const signed = { p_contract_ids: [id], p_day: '2026-12-01', p_how: 'Both directors, in Hamburg' }
  expect((await ben.client.rpc('pactora_signed_elsewhere', signed)).error).toBeNull()
  const stand = async (status: string) =>
    (await ben.client.from('pactora_contracts').update({ status }).eq('id', id)).error?.message
  // Once signed, the contract can't return to a stage before signing, not even after it was
  // terminated. Moving between terminated and active stays possible.
  expect(await stand('draft')).toMatch(/was signed/)
  expect(await stand('terminated')).toBeUndefined()
  expect(await stand('negotiation')).toMatch(/was signed/)
  expect(await stand('active')).toBeUndefined()
  const remove = async ({ client }: TestUser) =>
    (await client.from('pactora_contracts').delete().eq('id', id)).error?.message
  // Ben drew it up and still can't delete it once signed; Ann can, as the workspace's owner.
  expect(await remove(ben)).toMatch(/Only admins/)
  expect(await remove(ann)).toBeUndefined()
})

it('hands requests over, and admins those of people who left', async () => {
  const id = await drawUp()
  await ask(id, [cleo])
  // Hands on whichever request is pending, so exactly one should be pending when it is called.
  const pass = async (who: TestUser, to: TestUser) => {
    const row = (await approvalsOf(id)).find(({ status }) => status === 'pending')!
    const given = { p_table, p_id: row.id, p_to: to.id }
    return (await who.client.rpc('delegate_approval', given)).error?.message
  }
  // Cleo is still a member, so an admin can't take the request from her. Ben can't receive it
  // because he wrote the contract.
  expect(await pass(ann, dan)).toMatch(/once they have left/)
  expect(await pass(cleo, ben)).toMatch(/neither wrote this/)
  expect(await pass(cleo, dan)).toBeUndefined()
  // Handing over keeps Cleo's row as a trace and adds a new one for Dan.
  expect(await answers(id)).toEqual({ cleo: 'delegated', dan: 'pending' })

  const members = backend.service.from('workspace_members')
  await members.delete().match({ workspace_id: workspaceId, user_id: dan.id })
  // Dan's row is still pending, but without his membership he can no longer answer it.
  expect(await decide(id, dan)).toMatch(/Only those/)
  // Two mornings later, the admin has heard of it once.
  for (let morning = 0; morning < 2; morning++) {
    const day = { p_workspace_id: workspaceId }
    expect((await backend.service.rpc('pactora_morning', day)).error).toBeNull()
  }
  const told = ann.client.from('notices').select('title').eq('event', 'approver_left')
  expect((await told).data).toEqual([
    { title: '“Supply of parts” waits for somebody who has left' },
  ])
  // Now that Dan has left, Ann may pass on his request, and even to herself, as she neither wrote
  // the contract nor asked.
  expect(await pass(ann, ann)).toBeUndefined()
  expect(await decide(id, ann)).toBeUndefined()
  expect((await contractOf(id)).status).toBe('approved')
})

it('has an admin stand in for each who left, where all of a step are needed', async () => {
  // Eve never joined the workspace, which the route treats like somebody who has left.
  const approver_ids = [cleo.id, eve.id]
  const steps = [{ approval_type: 'all', approver_ids }]
  const row = { workspace_id: workspaceId, name: 'Two pairs of eyes', steps }
  const rules = { trigger_rules: { contract_types: ['nda'] } }
  const { error } = await ann.client.from('pactora_approval_chains').insert({ ...row, ...rules })
  expect(error).toBeNull()
  const id = await drawUp({ contract_type: 'nda' })
  expect(await ask(id)).toBeUndefined()
  // Ann, the admin, takes Eve's place. The step keeps two approvers, so Cleo's approval alone
  // doesn't finish it.
  expect(await answers(id)).toEqual({ cleo: 'pending', ann: 'pending' })
  expect(await decide(id, cleo)).toBeUndefined()
  expect((await contractOf(id)).status).toBe('pending_approval')

  // Ann is the only admin, and nobody decides about what they ask for.
  const own = await drawUp({ contract_type: 'nda' })
  // Ann asks here and so can't stand in for Eve. With no other admin the step can't be filled, and
  // asking fails instead of going on with Cleo alone.
  expect(await ask(own, [], ann)).toMatch(/has left.*Have the route changed/)
})
