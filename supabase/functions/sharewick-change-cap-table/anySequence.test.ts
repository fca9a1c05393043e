/** Whatever people do, in whatever order: classes, holders and the ledger tell the same. */
import { afterAll, beforeAll, expect, it } from 'vitest'
import { capTableProblems } from '#lib/equity/capTableProblems.ts'
import { movementOf } from '#lib/equity/reversals.ts'
import { openTestBackend, type TestBackend } from '../../../tests/ground/backend.ts'

let backend: TestBackend
beforeAll(async () => {
  backend = await openTestBackend()
})
afterAll(() => backend.close())

/** The same numbers in every run, so that a failure can be looked into. */
function numbersFrom(seed: number) {
  let state = seed
  return (below: number) => {
    state = (state * 48_271) % 2_147_483_647
    return state % below
  }
}

it('agrees after every one of 150 random changes', async () => {
  const random = numbersFrom(2027)
  const one = <T>(rows: readonly T[]): T => rows[random(rows.length)]!
  const ann = await backend.user('ann')
  const db = ann.client
  const companyId = await backend.company(ann, await backend.workspace(ann))
  const own = { company_id: companyId }

  const { data: classes } = await db
    .from('sharewick_share_classes')
    .insert([
      { ...own, name: 'Common' },
      { ...own, name: 'Preferred' },
    ])
    .select('id')
  const classIds = [...classes!.map(({ id }) => id), null]
  const { data: first } = await db
    .from('sharewick_shareholders')
    .insert(
      ['Ada', 'Bo', 'Cy', 'Di', 'Ed'].map((name, i) => {
        const email = i % 2 ? `${name}@example.com` : null
        return { ...own, name, email, shares: 1000 * i, share_class_id: classIds[i % 3] }
      }),
    )
    .select('id, shares')
  const warrant = { ...own, holder_name: 'Bo', shares: 5000, share_class_id: classIds[1] }
  await db.from('sharewick_warrants').insert([warrant, { ...warrant, holder_name: 'Fay' }])

  const read = async () => {
    const [holders, shareClasses, ledger, warrants] = await Promise.all([
      db.from('sharewick_shareholders').select().order('created_at').order('name').order('shares'),
      db.from('sharewick_share_classes').select().order('name'),
      db.from('sharewick_transactions').select().order('created_at').order('shares'),
      db.from('sharewick_warrants').select().order('holder_name'),
    ])
    return {
      shareholders: holders.data!,
      shareClasses: shareClasses.data!,
      ledger: ledger.data!,
      warrants: warrants.data!,
    }
  }
  const change = async (what: object) => {
    const { error } = await db.functions.invoke('sharewick-change-cap-table', {
      body: { companyId, change: what },
    })
    return error ? ((await error.context.json()) as { error: string }).error : 'done'
  }

  let done = 0
  let now = await read()
  for (let step = 0; step < 150; step++) {
    const holder = one(now.shareholders)
    const shares = 1 + random(900)
    const sale = { type: 'transfer', sellerId: holder.id, shares, pricePerShare: random(500) / 100 }
    const edit = async (values: object) => {
      const { error } = await db.from('sharewick_shareholders').update(values).eq('id', holder.id)
      return error?.code ?? 'edited'
    }
    const actions = [
      () => change({ ...sale, mode: 'transfer', buyerId: one(now.shareholders).id }),
      () => change({ ...sale, mode: 'transfer', buyerId: one(now.shareholders).id }),
      () => change({ ...sale, mode: 'repurchase' }),
      () => change({ type: 'warrant_exercise', warrantId: one(now.warrants).id, shares }),
      () => {
        const transactionId = one(now.ledger)?.id ?? companyId
        return change({ type: 'reversal', transactionId, ...(random(2) && { shares }) })
      },
      () => edit({ archived_at: holder.archived_at ? null : new Date().toISOString() }),
      () => edit({ share_class_id: one(classIds) }),
    ]
    const action = random(actions.length)
    const outcome = `${action} ${await actions[action]!()}`
    if (outcome.endsWith('done')) done += 1

    now = await read()
    const told = new Map(first!.map(({ id, shares: before }) => [id, before]))
    for (const entry of now.ledger) {
      const { from, to } = movementOf(entry)
      if (from) told.set(from, (told.get(from) ?? 0) - entry.shares)
      if (to) told.set(to, (told.get(to) ?? 0) + entry.shares)
    }
    const held = new Map(now.shareholders.map((row) => [row.id, row.shares]))
    expect({ step, outcome, problems: capTableProblems(now), held }).toEqual({
      step,
      outcome,
      problems: [],
      held: told,
    })
  }
  expect(done).toBeGreaterThan(40)
})
