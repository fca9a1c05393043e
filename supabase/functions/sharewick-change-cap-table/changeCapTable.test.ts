/*
 * Runs the share-moving function against a test backend and then reads holders, classes and ledger
 * back to see what was written. One company is set up once and shared, so the tests build on each
 * other in file order: Ada starts with 6000 shares and Bo with 3000, sales are taken back where a
 * later test needs the old numbers, and the buy-back leaves 8500 issued. The test about returning
 * holders makes its own company, because it needs two share classes.
 */
import { afterAll, beforeAll, expect, it } from 'vitest'
import { openTestBackend, type TestBackend, type TestUser } from '../../../tests/ground/backend.ts'

let backend: TestBackend
let ann: TestUser
let eve: TestUser
let ed: TestUser
let companyId: string
let classId: string

beforeAll(async () => {
  backend = await openTestBackend()
  ann = await backend.user('ann')
  eve = await backend.user('eve')
  ed = await backend.user('ed')
  const members = [
    [eve, 'viewer'],
    [ed, 'editor'],
  ] as const
  companyId = await backend.company(ann, await backend.workspace(ann, members))
  // No issued count is entered here. The 9000 that a test expects later has to come from the two
  // holders, 6000 + 3000, out of 10,000 authorized.
  const common = { company_id: companyId, name: 'Common', authorized_shares: 10_000 }
  classId = (await ann.client.from('sharewick_share_classes').insert(common).select().single())
    .data!.id
  await ann.client.from('sharewick_shareholders').insert([
    { company_id: companyId, name: 'Ada', shares: 6000, share_class_id: classId },
    { company_id: companyId, name: 'Bo', shares: 3000, share_class_id: classId },
  ])
})
afterAll(() => backend.close())

/**
 * Reads without a company filter, so it fits as long as ann can see one company. Sorting by name
 * is what lets the tests take Ada first and Bo second.
 */
const holdings = async () => {
  const { data } = await ann.client
    .from('sharewick_shareholders')
    .select('id, name, shares')
    .order('name')
  return data ?? []
}
/**
 * `single()` gives no data unless exactly one class is visible, so this too has to run before the
 * test that adds a second company.
 */
const issued = async () =>
  (await ann.client.from('sharewick_share_classes').select('issued_shares').single()).data
    ?.issued_shares

/**
 * Gives back the reply, or on failure just the error code from the response body, so one `expect`
 * can compare with either an object or a word such as 'forbidden'.
 */
async function change(person: TestUser, what: object, entryId?: string) {
  const { data, error } = await person.client.functions.invoke('sharewick-change-cap-table', {
    body: { companyId, entryId, change: what },
  })
  return error ? ((await error.context.json()) as { error: string }).error : data
}

it('sells shares between holders and takes the sale back in parts', async () => {
  const [ada, bo] = await holdings()
  const sale = {
    type: 'transfer',
    mode: 'transfer',
    sellerId: ada!.id,
    buyerId: bo!.id,
    shares: 1000,
    pricePerShare: 1.5,
  }
  expect(await change(eve, sale)).toBe('forbidden')
  expect(await change(ann, sale)).toEqual({ transactions: 1 })
  expect((await holdings()).map((row) => row.shares)).toEqual([5000, 4000])
  // `single()` also proves that the refused attempt of eve left no entry: with two rows in the
  // ledger there would be no data. The total is 1000 × 1.5 = 1500.
  const { data } = await ann.client.from('sharewick_transactions').select().single()
  expect(data).toMatchObject({ total_amount: 1500, performed_by: ann.id })

  // An entry alone would call the sale undone, and leave the shares where they are.
  const alone = { company_id: companyId, transaction_type: 'reversal', shares: 1000 }
  const forged = { ...alone, reversed_transaction_id: data!.id }
  const { error } = await ed.client.from('sharewick_transactions').insert(forged)
  expect(error?.message).toContain('so that its shares go back too')

  // Of the 1000 sold, 400 go back first, which leaves 600. Asking for 601 is therefore refused,
  // and a reversal that names no number takes the remaining 600.
  expect(await change(ann, { type: 'reversal', transactionId: data!.id, shares: 400 })).toEqual({
    transactions: 1,
  })
  expect(await change(ann, { type: 'reversal', transactionId: data!.id, shares: 601 })).toBe(
    'not_possible',
  )
  expect(await change(ann, { type: 'reversal', transactionId: data!.id })).toEqual({
    transactions: 1,
  })
  expect((await holdings()).map((row) => row.shares)).toEqual([6000, 3000])
  expect(await issued()).toBe(9000)

  // On no day has the sale been there, wherever an entry that takes it back comes from.
  const copied = { company_id: companyId, transaction_type: 'reversal', shares: 0 }
  const ledger = ann.client.from('sharewick_transactions')
  await ledger.insert({ ...copied, reversed_transaction_id: data!.id })
  const days = (await ledger.select('created_at')).data!
  expect(days.map((row) => row.created_at)).toEqual(Array(4).fill(data!.created_at))
})

it('enters a sale once, however often it is sent since its reply got lost', async () => {
  const before = await holdings()
  const [sellerId, buyerId] = before.map(({ id }) => id)
  const sale = { type: 'transfer', mode: 'transfer', sellerId, buyerId, pricePerShare: 1.25 }
  const entryId = crypto.randomUUID()
  // The same entry id goes with all three sends. The awaits in the array below run one after the
  // other: the second send repeats the first and gets the same answer, the third differs in its
  // shares and is refused.
  const send = (shares: number) => change(ann, { ...sale, shares }, entryId)
  expect([await send(10), await send(10), await send(20)]).toEqual([
    { transactions: 1 },
    { transactions: 1 },
    'recorded_before',
  ])
  // Just 10 shares have moved, not 20 or 40.
  const [ada, bo] = before.map(({ shares }) => shares)
  expect((await holdings()).map(({ shares }) => shares)).toEqual([ada! - 10, bo! + 10])
  // The entry took the id that was sent with it, so that id can name it here. Taking it back
  // restores 6000 and 3000 for the next tests.
  await change(ann, { type: 'reversal', transactionId: entryId })
})

it('buys shares back, and the class follows', async () => {
  const [ada] = await holdings()
  // A buy-back names no buyer. The 500 shares leave Ada and the class alike: 9000 - 500 = 8500.
  await change(ann, {
    type: 'transfer',
    mode: 'repurchase',
    sellerId: ada!.id,
    shares: 500,
    pricePerShare: 1,
  })
  expect(await issued()).toBe(8500)

  // Whoever stands in the ledger stays on record.
  const gone = await ann.client.from('sharewick_shareholders').delete().eq('id', ada!.id)
  expect(gone.error?.code).toBe('23503')
})

it('refuses a plan that was worked out from older rows, whole', async () => {
  const [ada, bo] = await holdings()
  // Bo's row carries its current version and Ada's an old one. If the plan were written row by row
  // without being undone, Bo could end at 0, so both holdings are compared afterwards.
  const stale = { id: ada!.id, seen: '2020-01-01T00:00:00Z', shares: 0 }
  const { data: fresh } = await ann.client
    .from('sharewick_shareholders')
    .select('updated_at')
    .eq('id', bo!.id)
    .single()
  const { error } = await backend.service.rpc('sharewick_write_plan', {
    p_company_id: companyId,
    p_user_id: ann.id,
    p_plan: { shareholders: [{ id: bo!.id, seen: fresh!.updated_at, shares: 0 }, stale] },
  })
  expect(error?.code).toBe('PT409')
  expect((await holdings()).map((row) => row.shares)).toEqual([ada!.shares, bo!.shares])
})

it('leaves past days and entries with the class of their shares when somebody comes back for another', async () => {
  const own = { company_id: await backend.company(ann, await backend.workspace(ann)) }
  const db = ann.client
  const { data: classes } = await db
    .from('sharewick_share_classes')
    .insert([
      { ...own, name: 'Common', class_type: 'common' },
      { ...own, name: 'Series A', class_type: 'preferred' },
    ])
    .select('id')
  const [common, preferred] = classes!.map(({ id }) => id)
  const { data: holders } = await db
    .from('sharewick_shareholders')
    .insert([
      { ...own, name: 'Ada', shares: 600, share_class_id: common },
      { ...own, name: 'Fund', shares: 900, share_class_id: preferred },
    ])
    .select('id')
  const [ada, fund] = holders!.map(({ id }) => id)
  const sell = (sellerId?: string, buyerId?: string) =>
    db.functions.invoke('sharewick-change-cap-table', {
      body: {
        companyId: own.company_id,
        change: {
          type: 'transfer',
          mode: 'transfer',
          sellerId,
          buyerId,
          shares: 600,
          pricePerShare: 1,
        },
      },
    })
  // The 600 common shares go to a holder of preferred ones and then back. Neither reply is checked
  // here; the rows read below show that both sales went through.
  await sell(ada, fund)
  await sell(fund, ada)
  const { data: rows } = await db
    .from('sharewick_shareholders')
    .select()
    .match({ ...own, name: 'Ada' })
    .order('shares')
  // Ada's first row stays in the common class with 0 shares, and a second row under her name holds
  // the 600 preferred ones. Sorting by shares puts the empty row first.
  expect(rows!.map(({ share_class_id, shares }) => [share_class_id, shares])).toEqual([
    [common, 0],
    [preferred, 600],
  ])
})

it('lets nobody exercise a warrant once more for shares that it has given', async () => {
  // The 500 shares fit into the class: 8500 of 10,000 are issued by now.
  const warrant = { company_id: companyId, holder_name: 'Bo', shares: 500, share_class_id: classId }
  const warrants = ann.client.from('sharewick_warrants')
  const { id } = (await warrants.insert(warrant).select('id').single()).data!
  expect(await change(ann, { type: 'warrant_exercise', warrantId: id, shares: 500 })).toEqual({
    transactions: 1,
  })
  // Setting the exercised count back to 0 would make the same 500 shares available again, so the
  // update itself has to fail while the ledger holds them.
  const { error } = await warrants.update({ shares_exercised: 0 }).eq('id', id)
  expect(error?.message).toContain('The ledger has shares that came from this (Bo)')
})
