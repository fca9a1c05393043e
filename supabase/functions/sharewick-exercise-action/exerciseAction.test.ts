import { afterAll, beforeAll, expect, it } from 'vitest'
import { addDays, addMonths, dayOf } from '#lib/day.ts'
import { openTestBackend, type TestBackend, type TestUser } from '../../../tests/ground/backend.ts'

let backend: TestBackend
let ann: TestUser
let eve: TestUser
let companyId: string
let classId: string

beforeAll(async () => {
  backend = await openTestBackend()
  ann = await backend.user('ann')
  eve = await backend.user('eve')
  companyId = await backend.company(ann, await backend.workspace(ann, [[eve, 'viewer']]))
  const common = { company_id: companyId, name: 'Common', authorized_shares: 10_000 }
  classId = (await ann.client.from('sharewick_share_classes').insert(common).select().single())
    .data!.id
})
afterAll(() => backend.close())

/** Two years into four: half of the options have vested. */
async function grantTo(name: string, terms = {}) {
  const start = addMonths(dayOf(new Date()), -24)
  const { data, error } = await ann.client
    .from('sharewick_option_grants')
    .insert({
      company_id: companyId,
      recipient_name: name,
      shares_granted: 4800,
      strike_price: 0.35,
      current_fmv: 2,
      status: 'vesting',
      grant_date: start,
      vesting_start_date: start,
      vesting_period_months: 48,
      ...terms,
    })
    .select()
    .single()
  if (error) throw error
  return data
}

async function ask(grantId: string, shares: number, claims = {}) {
  const { data, error } = await ann.client
    .from('sharewick_exercise_requests')
    .insert({ company_id: companyId, grant_id: grantId, shares, ...claims })
    .select()
    .single()
  if (error) throw error
  return data
}

async function decide(person: TestUser, requestId: string, action: string, reason?: string) {
  const { data, error } = await person.client.functions.invoke('sharewick-exercise-action', {
    body: { action, request_id: requestId, reason },
  })
  return error ? ((await error.context.json()) as { error: string }).error : data
}

const read = async (table: 'sharewick_option_grants' | 'sharewick_exercise_requests', id: string) =>
  (await ann.client.from(table).select().eq('id', id).single()).data

it('issues the shares at the grant’s own price, and takes them back', async () => {
  const snapshots = { autoOnGrantExercise: true }
  await ann.client.rpc('sharewick_merge_settings', {
    p_company_id: companyId,
    p_patch: { snapshots },
  })
  const grant = await grantTo('Ada Byron')
  const request = await ask(grant.id, 1000, { strike_price_at_request: 0.01, fmv_at_request: 9 })
  expect(request).toMatchObject({ strike_price_at_request: 0.35, fmv_at_request: 2 })
  expect(await decide(eve, request.id, 'approve')).toBe('forbidden')
  expect(await decide(ann, request.id, 'approve')).toEqual({ ok: true })
  expect(await decide(ann, request.id, 'approve')).toBe('not_possible')

  const db = ann.client
  const { data: holder } = await db.from('sharewick_shareholders').select().single()
  expect(holder).toMatchObject({ name: 'Ada Byron', shares: 1000, invested_amount: 350 })
  expect(await read('sharewick_option_grants', grant.id)).toMatchObject({
    shares_exercised: 1000,
    shareholder_id: holder!.id,
    status: 'vesting',
  })
  expect(await read('sharewick_exercise_requests', request.id)).toMatchObject({
    status: 'approved',
    decided_by: ann.id,
  })
  const { data: issued } = await db.from('sharewick_share_classes').select().eq('id', classId)
  expect(issued).toMatchObject([{ issued_shares: 1000 }])
  const { data: notices } = await db.from('sharewick_notifications').select()
  expect(notices).toMatchObject([{ title: 'Exercise approved', related_entity_id: grant.id }])
  const { data: kept } = await db.from('sharewick_snapshots').select()
  expect(kept).toMatchObject([{ snapshot_data: { totalShares: 1000, grants: [{ vested: 2400 }] } }])
  const { data: entry } = await db.from('sharewick_transactions').select().single()
  expect(entry).toMatchObject({ total_amount: 350, performed_by: ann.id })

  // Its shares would be free in the pool, and nobody could take them back.
  const grants = db.from('sharewick_option_grants')
  expect((await grants.delete().eq('id', grant.id)).error?.code).toBe('23503')
  const again = await grants.update({ shares_exercised: 0 }).eq('id', grant.id)
  expect(again.error?.code).toBe('23503')

  const change = { type: 'reversal', transactionId: entry!.id, shares: 400 }
  await db.functions.invoke('sharewick-change-cap-table', { body: { companyId, change } })
  expect(await read('sharewick_option_grants', grant.id)).toMatchObject({ shares_exercised: 600 })
})

it('counts on the day on which the holder asked, however late it is approved', async () => {
  const today = dayOf(new Date())
  const valuation = {
    company_id: companyId,
    valuation_date: addMonths(today, -12),
    fmv_per_share: 3,
  }
  const newer = { ...valuation, valuation_date: addDays(today, -2), fmv_per_share: 5 }
  await ann.client.from('sharewick_valuations').insert([valuation, newer])
  // The window of 90 days ended yesterday.
  const grant = await grantTo('Di Roe', { termination_date: addDays(today, -91) })
  const late = await ask(grant.id, 100)
  expect(await decide(ann, late.id, 'approve')).toBe('not_possible')
  const exercise_date = addDays(today, -3)
  const request = await ask(grant.id, 100, { exercise_date })
  expect(request).toMatchObject({ exercise_date, fmv_at_request: 3 })
  expect(await decide(ann, request.id, 'approve')).toEqual({ ok: true })
  const entries = ann.client.from('sharewick_transactions').select('created_at')
  const { data: entry } = await entries.eq('instrument_id', grant.id).single()
  expect(entry?.created_at).toContain(exercise_date)
})

it('ends an approved request with the exercise, once all of that was taken back', async () => {
  const grant = await grantTo('Flo Kay')
  const request = await ask(grant.id, 100)
  await decide(ann, request.id, 'approve')
  const entries = ann.client.from('sharewick_transactions').select('id')
  const { data: entry } = await entries.eq('instrument_id', grant.id).single()
  const takeBack = async (shares: number) => {
    const change = { type: 'reversal', transactionId: entry!.id, shares }
    const body = { companyId, change }
    await ann.client.functions.invoke('sharewick-change-cap-table', { body })
    return (await read('sharewick_exercise_requests', request.id))?.status
  }
  expect([await takeBack(40), await takeBack(60)]).toEqual(['approved', 'cancelled'])
})

it.each([
  ['more than has vested', 2401, {}],
  ['from someone who left too long ago', 1, { termination_date: '2026-01-01' }],
  ['from a grant that was never accepted', 1, { status: 'offered' }],
  [
    'that wait for a condition',
    1,
    {
      notes:
        '<!--sharewick:terms-->{"v":1,"conditional":true,"conditions":[{"id":"a","label":"IPO","status":"pending","sharesPct":100}]}<!--/sharewick:terms-->',
    },
  ],
])('approves no options %s', async (_, shares, terms) => {
  const request = await ask((await grantTo('Bo Lind', terms)).id, shares)
  expect(await decide(ann, request.id, 'approve')).toBe('not_possible')
  expect(await decide(ann, request.id, 'decline', 'Not yet')).toEqual({ ok: true })
  expect(await read('sharewick_exercise_requests', request.id)).toMatchObject({
    status: 'declined',
    decision_reason: 'Not yet',
  })
})

it('can be decided nowhere else', async () => {
  const request = await ask((await grantTo('Cy Ode')).id, 1)
  const { error } = await ann.client
    .from('sharewick_exercise_requests')
    .update({ status: 'approved' })
    .eq('id', request.id)
  expect(error?.code).toBe('42501')
})

it('lets holders ask for themselves, and somebody else decide', async () => {
  const mine = await grantTo('Eve', { recipient_email: eve.email })
  const askFor = async (person: TestUser, grant_id: string, shares: number) => {
    const { data, error } = await person.client.functions.invoke('sharewick-exercise-action', {
      body: { action: 'ask', grant_id, shares, payment_method: 'cash' },
    })
    return error ? ((await error.context.json()) as { error: string }).error : data
  }
  expect(await askFor(eve, mine.id, 2000)).toEqual({ ok: true })
  // 2,400 have vested, and 2,000 of them are asked for.
  expect(await askFor(eve, mine.id, 401)).toBe('not_possible')
  const other = await grantTo('Mallory', { recipient_email: 'mallory@example.com' })
  expect(await askFor(eve, other.id, 1)).toBe('forbidden')

  const pending = async (grantId: string) => {
    const rows = ann.client.from('sharewick_exercise_requests').select().eq('grant_id', grantId)
    return (await rows.eq('status', 'pending').single()).data!
  }
  const first = await pending(mine.id)
  expect(first).toMatchObject({ shares: 2000, requested_by_email: eve.email })
  expect(await decide(eve, first.id, 'approve')).toBe('forbidden')
  expect(await decide(eve, first.id, 'cancel')).toEqual({ ok: true })
  await askFor(eve, mine.id, 100)
  expect(await decide(ann, (await pending(mine.id)).id, 'approve')).toEqual({ ok: true })

  const own = await grantTo('Ann', { recipient_email: ann.email })
  const request = await ask(own.id, 10)
  expect(await decide(ann, request.id, 'approve')).toBe('forbidden')
  // Not even while they stand under another name.
  const grants = ann.client.from('sharewick_option_grants')
  await grants.update({ recipient_email: 'nobody@example.com' }).eq('id', own.id)
  expect(await decide(ann, request.id, 'approve')).toBe('forbidden')
  expect(await read('sharewick_option_grants', own.id)).toMatchObject({ shares_exercised: 0 })
})

it('leaves a request to somebody else than the colleague who recorded it', async () => {
  const zoe = await backend.user('zoe')
  const company = ann.client.from('sharewick_companies').select('workspace_id').eq('id', companyId)
  const { workspace_id } = (await company.single().throwOnError()).data
  const member = { workspace_id, user_id: zoe.id, role: 'editor' as const }
  await backend.service.from('workspace_members').insert(member).throwOnError()
  const grant = await grantTo('Bob')
  const wish = { company_id: companyId, grant_id: grant.id, shares: 100 }
  const { data } = await zoe.client
    .from('sharewick_exercise_requests')
    .insert(wish)
    .select('id')
    .single()
    .throwOnError()
  expect(await decide(zoe, data.id, 'approve')).toBe('forbidden')
  expect(await decide(ann, data.id, 'approve')).toEqual({ ok: true })
})
